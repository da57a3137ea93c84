import { Schema } from "effect"
import { CaptureSession } from "./capture-session.ts"

export const ManualStartBlockedReason = Schema.Literals([
  "permission_missing",
  "not_authenticated",
  "not_notetaker",
  "already_recording",
  "meeting_not_active",
  "thread_not_owned",
  "workspace_not_owned",
  "capture_init_failed",
  "recording_remotely_disabled",
  "no_call_detected",
  "bot_availability_unknown",
  "meeting_unconfirmed",
  "meeting_past_end",
])
export type ManualStartBlockedReason = typeof ManualStartBlockedReason.Type

export const NAMEABLE_CAPTURE_PERMISSIONS = ["microphone", "screen_recording"] as const

export const ManualStartBlockedPermission = Schema.NullOr(Schema.Literals(NAMEABLE_CAPTURE_PERMISSIONS))
export type ManualStartBlockedPermission = typeof ManualStartBlockedPermission.Type

export const StartRefusal = Schema.Struct({
  reason: ManualStartBlockedReason,
  permission: ManualStartBlockedPermission,
  /** A start from the app's Home would work instead. */
  appStartAvailable: Schema.optionalKey(Schema.Boolean),
})
export type StartRefusal = typeof StartRefusal.Type

/** `message` is for the log. The text for the user is derived from `reason`. */
export class ManualStartError extends Schema.TaggedError<ManualStartError>()("ManualStartError", {
  ...StartRefusal.fields,
  message: Schema.String,
}) {}

export const CaptureStartResult = Schema.Union([
  Schema.Struct({ outcome: Schema.Literal("started"), session: CaptureSession }),
  Schema.Struct({ outcome: Schema.Literal("armed") }),
  Schema.Struct({ outcome: Schema.Literal("blocked"), ...StartRefusal.fields }),
])
export type CaptureStartResult = typeof CaptureStartResult.Type

export interface NoticeContent {
  readonly title: string
  readonly body: string
}

export const BLOCKED_TITLE = "Couldn't start transcribing"
export const RETRY_BODY = "Please try again."

type ReasonWithFixedBody = Exclude<
  ManualStartBlockedReason,
  "permission_missing" | "meeting_unconfirmed" | "bot_availability_unknown"
>

/** Null if the refusal isn't shown. */
export const BLOCKED_BODY: Readonly<Record<ReasonWithFixedBody, string | null>> = {
  not_authenticated: "Sign in to start transcribing.",
  not_notetaker: "Only available in Notetaker mode.",
  already_recording: null,
  meeting_not_active: null,
  thread_not_owned: "Not available for this conversation.",
  workspace_not_owned: "Not available for this workspace.",
  capture_init_failed: RETRY_BODY,
  recording_remotely_disabled: null,
  no_call_detected: "Join your call first, then start transcribing.",
  meeting_past_end: "This meeting has already ended.",
}

const PERMISSION_BODY = {
  microphone: "Orvo needs microphone access.",
  screen_recording: "Orvo needs screen and audio recording access.",
} as const

const blockedBody = (
  reason: ManualStartBlockedReason,
  permission: ManualStartBlockedPermission,
  appStartAvailable: boolean,
): string | null => {
  switch (reason) {
    case "permission_missing":
      return permission === null ? RETRY_BODY : PERMISSION_BODY[permission]
    case "meeting_unconfirmed":
      return appStartAvailable
        ? "Couldn't match the call. Start from Home."
        : "Orvo couldn't match this call to the meeting."
    case "bot_availability_unknown":
      return appStartAvailable ? "Try Join and add Orvo, or start from the app." : "Try Join and add Orvo instead."
    default:
      return BLOCKED_BODY[reason]
  }
}

/** The text for a refused start, the same in the overlay and in the web app; null if nothing is shown. */
export const manualStartBlockedContent = (
  reason: ManualStartBlockedReason,
  permission: ManualStartBlockedPermission,
  options: { readonly appStartAvailable?: boolean | undefined } = {},
): NoticeContent | null => {
  const body = blockedBody(reason, permission, options.appStartAvailable === true)
  return body === null ? null : { title: BLOCKED_TITLE, body }
}

/** The app may be hidden when the user clicks a call card, so the card must say that a recording is already active. */
export const callCardRefusalContent = (blocked: StartRefusal): NoticeContent | null =>
  blocked.reason === "already_recording"
    ? { title: "A recording is already active", body: "Orvo is already transcribing a call." }
    : manualStartBlockedContent(blocked.reason, blocked.permission, blocked)

/** Only the web app can lead the user to the permission's settings. */
export const inAppShowsCallCardRefusal = (
  reason: ManualStartBlockedReason,
  permission: ManualStartBlockedPermission,
): boolean => reason === "permission_missing" && permission !== null

const ADD_ORVO_TITLE = "Couldn't add Orvo"

export const START_FAILED_CONTENT: NoticeContent = { title: BLOCKED_TITLE, body: RETRY_BODY }
export const START_REPEATED_CONTENT: NoticeContent = { title: BLOCKED_TITLE, body: "Orvo keeps trying." }
export const ADD_ORVO_FAILED_CONTENT: NoticeContent = { title: ADD_ORVO_TITLE, body: RETRY_BODY }
export const ADD_ORVO_REFUSED_NOTETAKER_CONTENT: NoticeContent = {
  title: ADD_ORVO_TITLE,
  body: "Set to Notetaker, so Orvo transcribes it here.",
}
export const ADD_ORVO_REFUSED_DO_NOT_RECORD_CONTENT: NoticeContent = {
  title: ADD_ORVO_TITLE,
  body: "This meeting is set to Don't record.",
}
