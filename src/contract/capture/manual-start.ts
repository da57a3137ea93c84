import { Schema } from "effect"
import {
  CallCardEventId,
  CallCardStartEventId,
  CallCardStartMeetingLink,
  CallCardStartSeriesId,
  MEETING_LINK_MAX_LENGTH,
} from "../overlay/call-card.ts"
import { isoDateTime, nonEmptyTextUpTo, textUpTo } from "../common/field-kinds.ts"
import { ThreadId, WorkspaceId } from "../common/identifiers.ts"

/** How long the web app waits for the answer to a start. */
export const MANUAL_START_APP_TIMEOUT_MS = 30_000

export const HomeStartContext = Schema.Struct({ kind: Schema.Literal("home") })
export type HomeStartContext = typeof HomeStartContext.Type

export const WorkspaceStartContext = Schema.Struct({
  kind: Schema.Literal("workspace"),
  workspaceId: Schema.NullOr(WorkspaceId),
})
export type WorkspaceStartContext = typeof WorkspaceStartContext.Type

export const ThreadsListStartContext = Schema.Struct({ kind: Schema.Literal("threads_list") })
export type ThreadsListStartContext = typeof ThreadsListStartContext.Type

export const ThreadStartContext = Schema.Struct({
  kind: Schema.Literal("thread"),
  threadId: ThreadId,
  calendarEventId: Schema.optionalKey(Schema.NullOr(CallCardEventId)),
  seriesId: Schema.optionalKey(CallCardStartSeriesId),
  meetingLink: Schema.optionalKey(Schema.NullOr(textUpTo(MEETING_LINK_MAX_LENGTH))),
})
export type ThreadStartContext = typeof ThreadStartContext.Type

export const TrayMeetingStartContext = Schema.Struct({
  kind: Schema.Literal("tray_meeting"),
  calendarEventId: CallCardStartEventId,
  seriesId: CallCardStartSeriesId,
  meetingLink: nonEmptyTextUpTo(MEETING_LINK_MAX_LENGTH),
  threadId: Schema.optionalKey(Schema.NullOr(ThreadId)),
})
export type TrayMeetingStartContext = typeof TrayMeetingStartContext.Type

/** A start for a scheduled meeting, armed until its call is detected. */
export const MeetingIntentStartContext = Schema.Struct({
  kind: Schema.Literal("meeting_intent"),
  calendarEventId: CallCardStartEventId,
  seriesId: CallCardStartSeriesId,
  meetingLink: CallCardStartMeetingLink,
  scheduledStart: textUpTo(64).check(isoDateTime("scheduledStart")),
  scheduledEnd: textUpTo(64).check(isoDateTime("scheduledEnd")),
  threadId: ThreadId,
  surface: Schema.Literals(["call_card", "calendar_row", "chat_chip"]),
})
export type MeetingIntentStartContext = typeof MeetingIntentStartContext.Type

const endsAfterItStarts = Schema.makeFilter<MeetingIntentStartContext>(
  ({ scheduledEnd, scheduledStart }) =>
    Date.parse(scheduledEnd) >= Date.parse(scheduledStart) || "scheduledEnd must not be before scheduledStart",
)

/** Where the user asked for a recording. */
export const ManualStartContext = Schema.Union([
  HomeStartContext,
  WorkspaceStartContext,
  ThreadsListStartContext,
  ThreadStartContext,
  TrayMeetingStartContext,
  MeetingIntentStartContext.check(endsAfterItStarts),
])
export type ManualStartContext = typeof ManualStartContext.Type

/** Also fits a context that hasn't been decoded. */
interface StartSource {
  readonly kind?: unknown
  readonly surface?: unknown
}

/** The main process shows why such a start was refused, because the app's window may be closed. */
export const isStartedOutsideApp = ({ kind, surface }: StartSource): boolean =>
  kind === "tray_meeting" || (kind === "meeting_intent" && surface === "call_card")

export const ManualStartInput = Schema.Struct({ startContext: ManualStartContext })
export type ManualStartInput = typeof ManualStartInput.Type

export const CaptureStartPayload = ManualStartInput
export type CaptureStartPayload = typeof CaptureStartPayload.Type
