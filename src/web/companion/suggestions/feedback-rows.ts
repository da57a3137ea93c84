import type { FeedbackClearedEvent } from "#web/api/assistance/whisper-events.ts"
import type { FeedbackEntityType, FeedbackScore, WhisperFeedbackWire } from "#web/api/assistance/whisper.ts"

type Rows = ReadonlyArray<WhisperFeedbackWire>
export type FeedbackEvent = FeedbackClearedEvent | WhisperFeedbackWire

/** By `feedbackEntityKey`. */
export type FeedbackMap = ReadonlyMap<string, FeedbackScore>

export const feedbackEntityKey = (entityType: FeedbackEntityType, entityId: string): string =>
  `${entityType}:${entityId}`

const isSameEntity = (one: FeedbackEvent, other: FeedbackEvent) =>
  one.entityId === other.entityId && one.entityType === other.entityType

const sameFeedbackAuthor = (one: FeedbackEvent, other: FeedbackEvent) =>
  isSameEntity(one, other) && one.userId === other.userId

/** A clearing without a user clears everybody's feedback on the entity. */
const applyFeedbackEvent = (rows: Rows, event: FeedbackEvent): Rows => {
  if (!("cleared" in event)) return [event, ...rows.filter((row) => !isSameEntity(row, event))]
  const isCleared = event.userId === undefined ? isSameEntity : sameFeedbackAuthor
  return rows.filter((row) => !isCleared(row, event))
}

/**
 * The feedback of a call across reconnects. Each connection replays the stored rows without saying when it has
 * finished, so what was known before is held back, and stays on screen, until the connection has gone quiet.
 */
export interface FeedbackReplay {
  /** Of the current connection, newest first. */
  readonly rows: Rows
  readonly heldBack: Rows
}

export const NO_FEEDBACK: FeedbackReplay = { rows: [], heldBack: [] }

const shownFeedback = ({ heldBack, rows }: FeedbackReplay): Rows => [
  ...rows,
  ...heldBack.filter((held) => !rows.some((row) => sameFeedbackAuthor(row, held))),
]

export const beginReplay = (replay: FeedbackReplay): FeedbackReplay => ({ rows: [], heldBack: shownFeedback(replay) })

export const receiveFeedback = ({ heldBack, rows }: FeedbackReplay, event: FeedbackEvent): FeedbackReplay => ({
  rows: applyFeedbackEvent(rows, event),
  heldBack: "cleared" in event ? applyFeedbackEvent(heldBack, event) : heldBack,
})

export const settleReplay = ({ rows }: FeedbackReplay): FeedbackReplay => ({ rows, heldBack: [] })

/** The newest row of each entity counts. */
export const scoresOf = (replay: FeedbackReplay): FeedbackMap =>
  new Map(
    shownFeedback(replay)
      .toReversed()
      .map(({ entityId, entityType, score }) => [feedbackEntityKey(entityType, entityId), score]),
  )
