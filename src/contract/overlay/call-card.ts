import { Schema } from "effect"
import { nonEmptyTextUpTo, NullableText, textUpTo } from "../common/field-kinds.ts"

export const CALL_CARD_EVENT_ID_MAX_LENGTH = 512
export const CALL_CARD_SERIES_ID_MAX_LENGTH = 512
export const MEETING_LINK_MAX_LENGTH = 2048

export const CallCardActionId = Schema.Literals([
  "join_and_transcribe",
  "join_and_add_orvo",
  "join_call",
  "start_transcribing",
  "start_practice_call",
  "how_to_ask",
])
export type CallCardActionId = typeof CallCardActionId.Type

export const CallCardSituation = Schema.Literals(["scheduled", "unscheduled", "practice", "consent"])
export type CallCardSituation = typeof CallCardSituation.Type

/** The desktop app transcribes the call, or the meeting bot joins it. */
export const CallCardStartKind = Schema.Literals(["local", "bot"])
export type CallCardStartKind = typeof CallCardStartKind.Type

export const CallCardEventId = textUpTo(CALL_CARD_EVENT_ID_MAX_LENGTH)

// A card whose ids or link lie outside these bounds can't lead to a start.
export const CallCardStartEventId = nonEmptyTextUpTo(CALL_CARD_EVENT_ID_MAX_LENGTH)
export const CallCardStartSeriesId = Schema.NullOr(textUpTo(CALL_CARD_SERIES_ID_MAX_LENGTH))
export const CallCardStartMeetingLink = Schema.NullOr(nonEmptyTextUpTo(MEETING_LINK_MAX_LENGTH))

export const CallCardModel = Schema.Struct({
  situation: CallCardSituation,
  title: Schema.NonEmptyString,
  subtitle: Schema.String,
  /** The first is the card's button; when there are several, a menu offers them all. */
  actions: Schema.NonEmptyArray(CallCardActionId),
  calendarEventId: Schema.NullOr(CallCardEventId),
  seriesId: NullableText,
  meetingLink: NullableText,
})
export type CallCardModel = typeof CallCardModel.Type

interface CallCardActionTraits {
  /** A user who only joins from a card with such an action has declined its offer. */
  readonly offersMoreThanJoin: boolean
  readonly start: CallCardStartKind | null
}

export const CALL_CARD_ACTION_TRAITS: Readonly<Record<CallCardActionId, CallCardActionTraits>> = {
  join_and_transcribe: { offersMoreThanJoin: true, start: "local" },
  join_and_add_orvo: { offersMoreThanJoin: true, start: "bot" },
  join_call: { offersMoreThanJoin: false, start: null },
  start_transcribing: { offersMoreThanJoin: true, start: "local" },
  start_practice_call: { offersMoreThanJoin: true, start: null },
  how_to_ask: { offersMoreThanJoin: false, start: null },
}

export const START_TRANSCRIBING_LABEL = "Start transcribing"

export const CALL_CARD_ACTION_LABEL: Readonly<Record<CallCardActionId, string>> = {
  join_and_transcribe: "Join and transcribe",
  join_and_add_orvo: "Join and add Orvo",
  join_call: "Join call",
  start_transcribing: START_TRANSCRIBING_LABEL,
  start_practice_call: "Start practice call",
  how_to_ask: "How to ask",
}

interface Offer {
  readonly actions: ReadonlyArray<CallCardActionId>
}

export const callCardOffersMoreThanJoin = ({ actions }: Offer): boolean =>
  actions.some((action) => CALL_CARD_ACTION_TRAITS[action].offersMoreThanJoin)

export const callCardCanStartLocally = ({ actions }: Offer): boolean =>
  actions.some((action) => CALL_CARD_ACTION_TRAITS[action].start === "local")

export const CONSENT_CARD_TITLE = "Orvo is transcribing silently"
export const CONSENT_CARD_SUBTITLE = "Let everyone on the call know."

export const consentCallCard = (): CallCardModel => ({
  situation: "consent",
  title: CONSENT_CARD_TITLE,
  subtitle: CONSENT_CARD_SUBTITLE,
  actions: ["how_to_ask"],
  calendarEventId: null,
  seriesId: null,
  meetingLink: null,
})

export const CallCardStartCommandPayload = Schema.Struct({
  calendarEventId: CallCardStartEventId,
  seriesId: CallCardStartSeriesId,
  title: textUpTo(512),
  meetingLink: CallCardStartMeetingLink,
  startTime: textUpTo(64),
  endTime: textUpTo(64),
  kind: CallCardStartKind,
})
export type CallCardStartCommandPayload = typeof CallCardStartCommandPayload.Type

/** Whether the web app listens for start commands. */
export const CallCardStartSubscriberPayload = Schema.Struct({ mounted: Schema.Boolean })
export type CallCardStartSubscriberPayload = typeof CallCardStartSubscriberPayload.Type
