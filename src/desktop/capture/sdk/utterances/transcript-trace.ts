/*
 * Keeps a compact row for each event up to a fixed limit and counts the events beyond it. Two maps
 * turn utterance ids and speakers into small numbers, and times run from the first row. A reset
 * empties the rows, both maps and the drop count together, so numbers can't be compared across it.
 */
import type { Attachment } from "./utterance-tracker.ts"

export const MAX_TRACE_EVENTS = 5000

export interface TracedEvent {
  readonly utteranceId: string
  readonly speaker: string | null
  readonly hasParticipantId: boolean
  readonly textLength: number
  readonly isFinal: boolean
  readonly attachment: Attachment
  readonly spokenStart: number | null
  readonly spokenEnd: number | null
}

export interface TraceRow {
  /** Milliseconds since the first row. */
  readonly t: number
  /** The utterance and the speaker, each numbered by first appearance. */
  readonly u: number
  /**
   * Null for an empty speaker as well as a missing one.
   */
  readonly s: number | null
  readonly id: boolean
  readonly len: number
  readonly fin: boolean
  readonly att: Attachment
  /**
   * The spoken start and end are copied from the event and, unlike `t`, not shifted to the first
   * row.
   */
  readonly ws: number | null
  readonly we: number | null
}

export interface TranscriptTrace {
  readonly record: (event: TracedEvent) => void
  readonly rows: () => ReadonlyArray<TraceRow>
  readonly dropped: () => number
  readonly reset: () => void
}

/**
 * The map's size is the next free number, which holds because names are never removed singly: the
 * first gets 0, the second 1, and a repeat keeps its own.
 */
const ordinalOf = (ordinals: Map<string, number>, name: string): number => {
  const ordinal = ordinals.get(name) ?? ordinals.size
  ordinals.set(name, ordinal)
  return ordinal
}

/** Records how a transcript developed, for diagnosis, without its words, names or ids. */
export const makeTranscriptTrace = ({ now = Date.now }: { readonly now?: () => number } = {}): TranscriptTrace => {
  const utterances = new Map<string, number>()
  const speakers = new Map<string, number>()
  let rows: Array<TraceRow> = []
  let dropped = 0
  let startedAt = 0
  return {
    record: (event) => {
      // The earliest rows are the ones kept. Leaving before `ordinalOf` also stops the maps from
      // growing once the rows are full.
      if (rows.length >= MAX_TRACE_EVENTS) return void dropped++
      const at = now()
      // Taken anew whenever the rows are empty, so `reset` needn't touch it.
      if (rows.length === 0) startedAt = at
      rows.push({
        t: at - startedAt,
        u: ordinalOf(utterances, event.utteranceId),
        s: event.speaker ? ordinalOf(speakers, event.speaker) : null,
        id: event.hasParticipantId,
        len: event.textLength,
        fin: event.isFinal,
        att: event.attachment,
        ws: event.spokenStart,
        we: event.spokenEnd,
      })
    },
    rows: () => [...rows],
    dropped: () => dropped,
    reset: () => {
      rows = []
      dropped = 0
      utterances.clear()
      speakers.clear()
    },
  }
}
