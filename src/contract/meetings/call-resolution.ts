import { Schema } from "effect"
import { PerMeetingMode } from "../capture/recording-mode.ts"

export const CALL_MATCH_UNMATCHED_REASONS = ["no_evidence", "no_candidates", "no_match"] as const

export const ResolvedCallMatched = Schema.TaggedStruct("matched", {
  calendarEventId: Schema.String,
  perMeetingOverride: Schema.NullOr(PerMeetingMode),
})
export type ResolvedCallMatched = typeof ResolvedCallMatched.Type

/** The call is not in the calendar. */
export const ResolvedCallUnmatched = Schema.TaggedStruct("unmatched", {
  reason: Schema.Literals([...CALL_MATCH_UNMATCHED_REASONS, "calendar_not_connected", "defect"]),
})
export type ResolvedCallUnmatched = typeof ResolvedCallUnmatched.Type

/** It couldn't be determined whether the call is in the calendar. */
export const ResolvedCallUndetermined = Schema.TaggedStruct("undetermined", {
  reason: Schema.Literals(["calendar_unavailable", "timeout", "defect"]),
})
export type ResolvedCallUndetermined = typeof ResolvedCallUndetermined.Type

/** The backend's answer to a request for the calendar event of a call. */
export const ResolvedCall = Schema.Union([ResolvedCallMatched, ResolvedCallUnmatched, ResolvedCallUndetermined])
export type ResolvedCall = typeof ResolvedCall.Type
