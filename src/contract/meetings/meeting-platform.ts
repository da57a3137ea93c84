/*
 * Defines the meeting platforms once and derives both schemas and their types from that list.
 */
import { Schema } from "effect"

export const KNOWN_MEETING_PLATFORM_VALUES = [
  "zoom",
  "google_meet",
  "microsoft_teams",
  "webex",
  "goto_meeting",
] as const

export const CallPlatform = Schema.Literals(KNOWN_MEETING_PLATFORM_VALUES)
export type CallPlatform = typeof CallPlatform.Type

export const isCallPlatform = Schema.is(CallPlatform)

/**
 * Adds "unknown", which the narrower call platform rejects.
 */
export const MeetingPlatform = Schema.Literals([...KNOWN_MEETING_PLATFORM_VALUES, "unknown"])
export type MeetingPlatform = typeof MeetingPlatform.Type
