import { manualStartBlockedContent, type ManualStartBlockedReason } from "#contract/capture/start-refusal.ts"
import type { StartIntentEntry } from "../../overlay-control/call-cards/meeting-call-intent-registry.ts"

const SHARED_ROOM_ARMED_WITHIN_MS = 5 * 60_000

/**
 * Several calendar events can share one meeting link. When a call resolves to one of them while a start intent waits on
 * the same link for another, that intent may start the recording. These are the reasons why it didn't.
 */
export type SharedRoomGuard =
  | "several_candidates"
  | "armed_too_long_ago"
  | "candidate_not_authorized"
  | "candidate_changed"
  | "resolved_event_has_intent"

export type SharedRoomJudgment =
  | { readonly kind: "fire"; readonly entry: StartIntentEntry }
  | { readonly kind: "refused"; readonly guard: SharedRoomGuard }

/** Applies the guards that need no request to the backend. */
export const sharedRoomPrecheck = (candidates: ReadonlyArray<StartIntentEntry>, nowMs: number): SharedRoomJudgment => {
  const [entry] = candidates
  if (entry === undefined || candidates.length > 1) return { kind: "refused", guard: "several_candidates" }
  if (nowMs - entry.armedAtMs > SHARED_ROOM_ARMED_WITHIN_MS) return { kind: "refused", guard: "armed_too_long_ago" }
  return { kind: "fire", entry }
}

const refusalReason = (
  guard: SharedRoomGuard,
  candidates: ReadonlyArray<StartIntentEntry>,
): ManualStartBlockedReason | null => {
  if (guard === "several_candidates" || guard === "armed_too_long_ago") return "meeting_unconfirmed"
  if (guard !== "candidate_not_authorized") return null
  return candidates[0]?.intent.authorizedBy === "bot_unavailable_fallback"
    ? "bot_availability_unknown"
    : "not_notetaker"
}

/** The notice for a user whose requested recording didn't start, if the call isn't recorded otherwise. */
export const sharedRoomRefusalNotice = (guard: SharedRoomGuard, candidates: ReadonlyArray<StartIntentEntry>) => {
  const reason = refusalReason(guard, candidates)
  return reason && manualStartBlockedContent(reason, null)
}
