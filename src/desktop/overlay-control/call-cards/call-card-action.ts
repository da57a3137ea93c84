import { Effect } from "effect"
import {
  type CallCardActionId,
  callCardCanStartLocally,
  type CallCardModel,
  callCardOffersMoreThanJoin,
  type CallCardStartKind,
} from "#contract/overlay/call-card.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { CalendarMeeting } from "../../shell/backend/api-answers.ts"
import type { CallCardOwner } from "../windows/toast-window.ts"
import { type CallCardStartEffects, deliverCallCardStart } from "./call-card-start.ts"
import {
  type DeclinedIntent,
  type MeetingCallIntentKey,
  UNREADABLE_END_LIFETIME_MS,
} from "./meeting-call-intent-registry.ts"
import { liveEndMs } from "./meeting-times.ts"

/** "none": the card names no calendar event. "forgotten": it names one that the reminders no longer know. */
export type CallCardMeeting =
  | { readonly kind: "none" }
  | { readonly kind: "forgotten" }
  | { readonly kind: "known"; readonly meeting: CalendarMeeting }

export interface CallCardClick {
  readonly actionId: CallCardActionId | undefined
  readonly clickedCalendarEventId: string | null
  /** The card that is on screen at the time of the click. */
  readonly card: CallCardModel | null
  readonly meeting: CallCardMeeting
  readonly owner: CallCardOwner | null
}

export interface CallCardActionEffects extends CallCardStartEffects {
  readonly openMeetingUrl: (link: string) => void
  readonly reveal: () => void
  readonly dismissToast: () => void
  readonly declineMeeting: (key: MeetingCallIntentKey, offered: DeclinedIntent["offered"], expiresAtMs: number) => void
  readonly openConsentGuidance: () => void
  readonly acknowledgeConsentCard: () => void
  readonly runFork: RunFork
  readonly now: () => number
}

type Rejection = "no_card_on_screen" | "not_offered" | "clicked_another_card"

const rejectionOf = ({ actionId, card, clickedCalendarEventId }: CallCardClick): Rejection | null => {
  if (card === null) return "no_card_on_screen"
  if (actionId === undefined || !card.actions.includes(actionId)) return "not_offered"
  return clickedCalendarEventId === card.calendarEventId ? null : "clicked_another_card"
}

/** Prevents the automatic recording of a call that the user only joined although its card offered more. */
const declineDetection = (
  card: CallCardModel,
  meeting: CalendarMeeting | null,
  effects: CallCardActionEffects,
): void => {
  const { calendarEventId, meetingLink, seriesId } = card
  if (!callCardOffersMoreThanJoin(card) || calendarEventId === null || meetingLink === null || meeting === null) return

  const offered = callCardCanStartLocally(card) ? "local_recording" : "agent"
  const end = liveEndMs(meeting)
  if (end === null) effects.runFork(Effect.logWarning("Join call declined without a usable meeting end time"))
  const expiresAtMs = end ?? effects.now() + UNREADABLE_END_LIFETIME_MS
  effects.declineMeeting({ calendarEventId, meetingLink, seriesId }, offered, expiresAtMs)
  effects.runFork(
    Effect.logInfo("Recorded a Join call decline").pipe(
      Effect.annotateLogs({ calendarEventId, offered, expiresAt: new Date(expiresAtMs).toISOString() }),
    ),
  )
}

const closeCard = (why: Effect.Effect<void>, actionId: CallCardActionId, effects: CallCardActionEffects): void => {
  effects.runFork(Effect.annotateLogs(why, { actionId }))
  effects.dismissToast()
}

const runAction = (
  actionId: CallCardActionId,
  card: CallCardModel,
  meeting: CalendarMeeting | null,
  owner: CallCardOwner | null,
  effects: CallCardActionEffects,
): void => {
  const epochAtClick = effects.sessionEpoch()
  const join = () => {
    if (card.meetingLink !== null) effects.openMeetingUrl(card.meetingLink)
    effects.dismissToast()
  }
  const start = (kind: CallCardStartKind) => {
    effects.reveal()
    effects.runFork(deliverCallCardStart({ actionId, kind, card, meeting, epochAtClick }, effects))
  }

  switch (actionId) {
    case "join_and_transcribe":
      join()
      return start("local")
    case "join_and_add_orvo":
      join()
      return start("bot")
    case "join_call":
      join()
      return declineDetection(card, meeting, effects)
    case "start_transcribing":
      if (owner === null) {
        effects.dismissToast()
        return start("local")
      }
      // An owner that accepts takes its card down itself.
      if (!owner.accept()) {
        closeCard(Effect.logWarning("Closed a call card whose owner had nothing left to accept"), actionId, effects)
      }
      return effects.reveal()
    case "start_practice_call":
      return closeCard(Effect.logWarning("Practice-call action on a scheduled call card"), actionId, effects)
    case "how_to_ask":
      effects.openConsentGuidance()
      effects.dismissToast()
      return effects.acknowledgeConsentCard()
    default:
      return actionId satisfies never
  }
}

/** Runs the action chosen on a call card, if the click belongs to the card on screen and its meeting hasn't ended. */
export const handleCallCardAction = (click: CallCardClick, effects: CallCardActionEffects): void => {
  const { actionId, card, owner } = click
  const rejection = rejectionOf(click)
  if (rejection !== null || card === null || actionId === undefined) {
    const warning = Effect.logWarning("Rejected a call-card action")
    return void effects.runFork(Effect.annotateLogs(warning, { actionId: actionId ?? "none", rejection }))
  }
  if (click.meeting.kind === "forgotten") {
    return closeCard(Effect.logWarning("Closed a call card whose meeting is no longer known"), actionId, effects)
  }
  const meeting = click.meeting.kind === "known" ? click.meeting.meeting : null
  const end = meeting && liveEndMs(meeting)
  if (end !== null && end <= effects.now()) {
    return closeCard(Effect.logInfo("Closed a call card whose meeting has ended"), actionId, effects)
  }
  effects.runFork(
    Effect.logInfo("Running a call-card action").pipe(
      Effect.annotateLogs({ actionId, meetingKnown: meeting !== null }),
    ),
  )
  runAction(actionId, card, meeting, owner, effects)
}
