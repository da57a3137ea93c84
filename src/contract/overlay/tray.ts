import { Schema } from "effect"
import { nonEmptyTextUpTo, textUpTo } from "../common/field-kinds.ts"

export const TRAY_FEED_MAX_ENTRIES = 32
export const TRAY_FEED_MAX_TEXT_LENGTH = 512

export const TrayState = Schema.Literals(["idle", "active", "no_audio_access", "error"])
export type TrayState = typeof TrayState.Type

export const TrayStateChangedPayload = Schema.Struct({ state: TrayState })
export type TrayStateChangedPayload = typeof TrayStateChangedPayload.Type

const BoundedText = textUpTo(TRAY_FEED_MAX_TEXT_LENGTH)
const FeedDate = BoundedText.check(
  Schema.makeFilter((text) => !Number.isNaN(Date.parse(text)) || "must be a date and time"),
)

export const TrayBotStopTarget = Schema.Struct({ kind: Schema.Literal("bot"), sessionId: BoundedText })
export type TrayBotStopTarget = typeof TrayBotStopTarget.Type

export const TrayDesktopCaptureStopTarget = Schema.Struct({ kind: Schema.Literal("desktop_capture") })
export type TrayDesktopCaptureStopTarget = typeof TrayDesktopCaptureStopTarget.Type

export const trayFeedEntryDisplayFields = {
  displayTitle: Schema.NullOr(BoundedText),
  startedAt: FeedDate,
  matchedCalendarEventId: Schema.NullOr(BoundedText),
  scheduledStart: Schema.NullOr(FeedDate),
  scheduledEnd: Schema.NullOr(FeedDate),
}

export const TrayBotFeedEntry = Schema.Struct({
  key: BoundedText,
  kind: Schema.Literal("bot"),
  ...trayFeedEntryDisplayFields,
  stopTarget: TrayBotStopTarget,
})
export type TrayBotFeedEntry = typeof TrayBotFeedEntry.Type

export const TrayDesktopCaptureFeedEntry = Schema.Struct({
  key: BoundedText,
  kind: Schema.Literal("desktop_capture"),
  ...trayFeedEntryDisplayFields,
  stopTarget: TrayDesktopCaptureStopTarget,
})
export type TrayDesktopCaptureFeedEntry = typeof TrayDesktopCaptureFeedEntry.Type

export const TrayInProgressFeedEntry = Schema.Union([TrayBotFeedEntry, TrayDesktopCaptureFeedEntry]).check(
  Schema.makeFilter(
    ({ scheduledEnd, scheduledStart }) =>
      (scheduledStart === null) === (scheduledEnd === null) || "scheduledStart and scheduledEnd both set or both null",
  ),
)
export type TrayInProgressFeedEntry = typeof TrayInProgressFeedEntry.Type

/** The calls in progress, as the web app knows them. */
export const TrayInProgressFeedPayload = Schema.Struct({
  entries: Schema.Array(TrayInProgressFeedEntry).check(
    Schema.isMaxLength(TRAY_FEED_MAX_ENTRIES),
    Schema.makeFilter(
      (entries) => new Set(entries.map(({ key }) => key)).size === entries.length || "unique entry keys",
    ),
  ),
  /** The meetings whose calls have ended, although the calendar may still have them running. */
  overEventIds: Schema.optionalKey(Schema.Array(BoundedText).check(Schema.isMaxLength(TRAY_FEED_MAX_ENTRIES))),
})
export type TrayInProgressFeedPayload = typeof TrayInProgressFeedPayload.Type

export const TrayStopCommandPayload = Schema.Struct({
  target: Schema.Struct({ kind: Schema.Literal("bot"), sessionId: Schema.String }),
  key: Schema.String,
})
export type TrayStopCommandPayload = typeof TrayStopCommandPayload.Type

export const TrayStartCommandPayload = Schema.Struct({
  calendarEventId: nonEmptyTextUpTo(TRAY_FEED_MAX_TEXT_LENGTH),
  seriesId: Schema.NullOr(BoundedText),
  title: BoundedText,
  meetingLink: nonEmptyTextUpTo(TRAY_FEED_MAX_TEXT_LENGTH),
})
export type TrayStartCommandPayload = typeof TrayStartCommandPayload.Type
