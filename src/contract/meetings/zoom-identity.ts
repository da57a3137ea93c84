import { Schema } from "effect"
import { comparableCallTitle } from "./call-title.ts"
import { meetingKey } from "../meeting-link/meeting-key.ts"
import { detectMeetingPlatform } from "../meeting-link/platforms.ts"
import type { MeetingPlatform } from "./meeting-platform.ts"

export const ZoomIdentityNativeFailure = Schema.Literals([
  "accessibility_denied",
  "platform_unsupported",
  "zoom_not_running",
  "menu_item_unavailable",
  "clipboard_unchanged",
  "clipboard_uncapturable",
  "topic_not_visible",
  "info_panel_unavailable",
  "link_not_visible",
  "call_in_flight",
  "native_error",
  "deadline_exhausted",
])
export type ZoomIdentityNativeFailure = typeof ZoomIdentityNativeFailure.Type

export const ZoomIdentityReadFailure = Schema.Literals([
  ...ZoomIdentityNativeFailure.literals,
  "timeout",
  "link_names_no_meeting",
  "link_not_zoom",
  "released",
])
export type ZoomIdentityReadFailure = typeof ZoomIdentityReadFailure.Type

export const ZoomTitleReadOutcome = Schema.Literals([
  "ok",
  "absent",
  "not_running",
  "timeout",
  "denied",
  "unavailable",
  "error",
])
export type ZoomTitleReadOutcome = typeof ZoomTitleReadOutcome.Type

/** What was read from the Zoom client. Its link always names a meeting. */
export interface ZoomIdentityRead {
  readonly kind: "read"
  readonly link: string | null
}

export const NOT_READ = { kind: "not_read" } as const

export type ZoomIdentity = ZoomIdentityRead | typeof NOT_READ

export const zoomIdentityYieldsEvidence = (link: string | null, topic: string | null): boolean =>
  meetingKey(link) !== null || comparableCallTitle(topic) !== null

export const zoomIdentityFromRead = (link: string | null, topic: string | null): ZoomIdentity =>
  zoomIdentityYieldsEvidence(link, topic) ? { kind: "read", link: meetingKey(link) === null ? null : link } : NOT_READ

/** The backend distinguishes a read without a link (null) from no read at all (absent). */
export const zoomIdentityToWire = (identity: ZoomIdentity): { readonly zoomLink?: string | null } =>
  identity.kind === "read" ? { zoomLink: identity.link } : {}

/** Zoom may be open during a call on another platform. What it shows then says nothing about that call. */
export const isTrustedZoomRead = (identity: ZoomIdentity, callPlatform: MeetingPlatform | null): boolean =>
  identity.kind === "read" &&
  callPlatform === "zoom" &&
  (identity.link === null || detectMeetingPlatform(identity.link) === "zoom")

/** The identity, when it outranks all other evidence about the call. */
export const zoomOrderLink = (
  identity: ZoomIdentity,
  zoomTitle: string | null,
  callPlatform: MeetingPlatform | null,
): ZoomIdentityRead | null =>
  identity.kind === "read" &&
  isTrustedZoomRead(identity, callPlatform) &&
  zoomIdentityYieldsEvidence(identity.link, zoomTitle)
    ? identity
    : null

export interface CallEvidence {
  readonly meetingLink: string | null
  readonly zoomIdentity: ZoomIdentity
  readonly zoomTitle: string | null
  /** The title of the meeting window, as the recording SDK reports it. */
  readonly recallTitle: string | null
  readonly platform: MeetingPlatform | null
}

/** Whether anything is known that distinguishes this call from others. */
export const hasCallEvidence = ({
  meetingLink,
  platform,
  recallTitle,
  zoomIdentity,
  zoomTitle,
}: CallEvidence): boolean =>
  zoomOrderLink(zoomIdentity, zoomTitle, platform) !== null ||
  meetingKey(meetingLink) !== null ||
  comparableCallTitle(zoomTitle) !== null ||
  comparableCallTitle(recallTitle) !== null
