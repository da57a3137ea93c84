import { randomUUID } from "node:crypto"
import { makeTouchedMap, type Touched } from "./touched-map.ts"

export const UTTERANCE_INACTIVITY_MS = 15_000
export const MAX_OPEN_UTTERANCES = 64

/** How an event was assigned to its utterance. An "unkeyed" event or utterance is one whose participant is unknown. */
export type Attachment = "own" | "unkeyed-joined-other" | "unkeyed-closed-other" | "keyed-adopted-unkeyed"

export interface UtteranceEvent {
  readonly participantKey: string | null
  readonly isFinal: boolean
  /** Seconds since the recording began. */
  readonly spokenStart: number | null
  readonly spokenEnd: number | null
}

export interface TrackedUtterance {
  readonly utteranceId: string
  /** The earliest start that any event of the utterance named. */
  readonly spokenStartRelative: number | null
  /** Negative when this event moved the participant's start to an earlier time. */
  readonly spokenStartMovedSeconds: number | null
}

export interface UtteranceTracker {
  readonly next: (event: UtteranceEvent) => TrackedUtterance
  readonly reset: () => void
}

interface SpokenSpan {
  readonly start: number
  readonly end: number
}

/** Null is the key of the only utterance whose participant is unknown. */
type UtteranceKey = string | null

interface OpenUtterance {
  readonly key: UtteranceKey
  readonly utteranceId: string
  readonly lastEventAt: number
  readonly participantKey: string | null
  readonly earliestStart: number | null
  readonly lastClaimedSpan: SpokenSpan | null
}

type OpenUtterances = ReadonlyMap<UtteranceKey, OpenUtterance & Touched>

interface Placement {
  readonly target: OpenUtterance | undefined
  readonly key: UtteranceKey
}

const spokenSpanOf = ({ spokenEnd, spokenStart }: UtteranceEvent): SpokenSpan | null =>
  spokenStart === null ? null : { start: spokenStart, end: spokenEnd ?? spokenStart }

const keyedUtteranceKey = (participantKey: string, spokenStart: number | null): string =>
  spokenStart === null ? participantKey : `${participantKey}@${spokenStart}`

const sharedSpokenSeconds = (one: SpokenSpan, other: SpokenSpan): number =>
  Math.min(one.end, other.end) - Math.max(one.start, other.start)

const spokenStartMoveOf = (
  participantKey: string | null,
  claimedSpan: SpokenSpan | null,
  target: OpenUtterance | undefined,
): number | null =>
  participantKey !== null && participantKey === target?.participantKey && claimedSpan && target.lastClaimedSpan
    ? claimedSpan.start - target.lastClaimedSpan.start
    : null

const earlierOf = (one: number | null, other: number | null): number | null =>
  one === null || other === null ? (one ?? other) : Math.min(one, other)

const newestFirst = (open: OpenUtterances) => [...open.values()].toSorted((a, b) => b.touchedSeq - a.touchedSeq)

/**
 * Finds the participant's utterance that an event continues. The transcriber revises its timings as it hears more, so
 * this is the utterance that overlaps the event most.
 */
const continuedTurnOf = (open: OpenUtterances, participantKey: string, span: SpokenSpan | null) => {
  const own = newestFirst(open).filter((utterance) => utterance.participantKey === participantKey)
  if (!span) return own.length === 1 ? own[0] : undefined
  let turn: OpenUtterance | undefined
  let mostShared = 0
  for (const utterance of own) {
    const shared = utterance.lastClaimedSpan ? sharedSpokenSeconds(utterance.lastClaimedSpan, span) : 0
    if (shared > mostShared) [turn, mostShared] = [utterance, shared]
  }
  return turn
}

const placementOf = (open: OpenUtterances, event: UtteranceEvent): Placement => {
  const { participantKey, spokenStart } = event
  if (participantKey === null) {
    const [target] = newestFirst(open)
    return { target, key: target?.key ?? null }
  }
  const key = keyedUtteranceKey(participantKey, spokenStart)
  const target = open.get(key) ?? continuedTurnOf(open, participantKey, spokenSpanOf(event)) ?? open.get(null)
  // An event without timing has no better key than the utterance's own.
  return { target, key: spokenStart === null ? (target?.key ?? key) : key }
}

const attachmentOf = ({ isFinal, participantKey }: UtteranceEvent, target: OpenUtterance | undefined): Attachment => {
  if (!target || (participantKey === null) === (target.key === null)) return "own"
  if (participantKey !== null) return "keyed-adopted-unkeyed"
  return isFinal ? "unkeyed-closed-other" : "unkeyed-joined-other"
}

/** Decides which transcript events belong to the same utterance, because the SDK gives utterances no id. */
export const makeUtteranceTracker = ({
  generateId = randomUUID,
  now = Date.now,
  onAttachment,
}: {
  readonly now?: () => number
  readonly generateId?: () => string
  readonly onAttachment?: (attachment: Attachment) => void
} = {}): UtteranceTracker => {
  const open = makeTouchedMap<UtteranceKey, OpenUtterance>(MAX_OPEN_UTTERANCES)

  const next = (event: UtteranceEvent): TrackedUtterance => {
    const at = now()
    for (const { key, lastEventAt } of open.entries.values()) {
      if (at - lastEventAt > UTTERANCE_INACTIVITY_MS) open.remove(key)
    }

    const { key, target } = placementOf(open.entries, event)
    const utteranceId = target?.utteranceId ?? generateId()
    const attachment = attachmentOf(event, target)
    onAttachment?.(attachment)

    // Without a participant, the timings may be somebody else's. They must not decide where the participant's next
    // event goes.
    const joinedAnother = event.participantKey === null && attachment !== "own"
    const claimedSpan = joinedAnother ? null : spokenSpanOf(event)
    const earliestStart = earlierOf(target?.earliestStart ?? null, event.spokenStart)

    if (target) open.remove(target.key)
    if (!event.isFinal) {
      open.touch(key, {
        key,
        utteranceId,
        lastEventAt: at,
        participantKey: event.participantKey ?? target?.participantKey ?? null,
        earliestStart,
        lastClaimedSpan: claimedSpan ?? target?.lastClaimedSpan ?? null,
      })
    }
    return {
      utteranceId,
      spokenStartRelative: earliestStart,
      spokenStartMovedSeconds: spokenStartMoveOf(event.participantKey, claimedSpan, target),
    }
  }

  return { next, reset: open.clear }
}
