import { Schema } from "effect"
import { NullableText, textUpTo } from "#contract/common/field-kinds.ts"
import {
  EnvironmentToken,
  ObservedCallPlatform,
  ObservedCallResolveContext,
  ObservedCaptureMode,
  ObservedOsPlatform,
  ObservedWindowSource,
  ObservedZoomTitleReadOutcome,
} from "#contract/common/observed-values.ts"

const TITLE_MAX = 512
const LINK_MAX = 2048

/** The error message names the field, because the desktop app logs the message and must not log the value. */
const evidence = (field: string, limit: number) =>
  Schema.NullOr(
    Schema.String.check(
      Schema.isMaxLength(limit, { message: `${field} must be a string of at most ${limit} characters` }),
    ),
  )

const optionalTextUpTo = (limit: number) => Schema.optionalKey(Schema.NullOr(textUpTo(limit)))

export const PracticeSessionCreateRequest = Schema.Struct({
  threadId: optionalTextUpTo(64),
  recallWindowId: optionalTextUpTo(256),
  meetingTitle: Schema.optionalKey(evidence("meetingTitle", TITLE_MAX)),
  meetingLink: Schema.optionalKey(evidence("meetingLink", LINK_MAX)),
  recallSdkUploadId: optionalTextUpTo(256),
  calendarEventId: optionalTextUpTo(512),
  captureMode: Schema.optionalKey(ObservedCaptureMode),
  captureWindowSource: Schema.optionalKey(ObservedWindowSource),
  osPlatform: Schema.optionalKey(ObservedOsPlatform),
  osVersion: Schema.optionalKey(EnvironmentToken),
  cpuArch: Schema.optionalKey(EnvironmentToken),
  recordingSdkVersion: Schema.optionalKey(EnvironmentToken),
})
export type PracticeSessionCreateRequest = typeof PracticeSessionCreateRequest.Type

export const DesktopSessionCreateRequest = Schema.Struct({
  ...PracticeSessionCreateRequest.fields,
  workspaceId: optionalTextUpTo(64),
  zoomTitle: Schema.optionalKey(evidence("zoomTitle", TITLE_MAX)),
  zoomLink: Schema.optionalKey(evidence("zoomLink", LINK_MAX)),
  detectedCalendarEventId: Schema.optionalKey(evidence("detectedCalendarEventId", 512)),
  platform: Schema.optionalKey(ObservedCallPlatform),
})
export type DesktopSessionCreateRequest = typeof DesktopSessionCreateRequest.Type

/** `threadId` is the meeting thread that the session writes to. */
export const DesktopSessionResponse = Schema.Struct({ sessionId: Schema.String, threadId: NullableText })
export type DesktopSessionResponse = typeof DesktopSessionResponse.Type

export const DesktopCallResolveRequest = Schema.Struct({
  meetingLink: evidence("meetingLink", LINK_MAX),
  zoomLink: Schema.optionalKey(evidence("zoomLink", LINK_MAX)),
  recallTitle: evidence("recallTitle", TITLE_MAX),
  zoomTitle: evidence("zoomTitle", TITLE_MAX),
  zoomTitleReadOutcome: ObservedZoomTitleReadOutcome,
  platform: ObservedCallPlatform,
  context: ObservedCallResolveContext,
})
export type DesktopCallResolveRequest = typeof DesktopCallResolveRequest.Type

export const SdkUploadTokenResponse = Schema.Struct({
  /** The recording SDK's credential for one recording. Never logged or shown. */
  uploadToken: Schema.String,
  recordingId: Schema.String,
})
export type SdkUploadTokenResponse = typeof SdkUploadTokenResponse.Type
