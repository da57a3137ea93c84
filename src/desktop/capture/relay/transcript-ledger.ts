import type { TranscriptChunk } from "#contract/capture/transcript.ts"

/**
 * - "overflow": the queue was full
 * - "refused": the backend will never accept this line
 * - "sessionEnd": the session ended, or was given up, before the line was sent
 */
type LossCause = "overflow" | "refused" | "sessionEnd"

const noDeliveries = () => ({
  finalsDelivered: 0,
  partialsDelivered: 0,
  postFailures: 0,
  finalsLost: 0,
  partialsLost: 0,
})
export type DeliveryStats = Readonly<ReturnType<typeof noDeliveries>>

const noLosses = () => ({
  interimDropped: 0,
  finalDropped: 0,
  finalOverflowDropped: 0,
  finalRefusedDropped: 0,
  finalSessionEndDropped: 0,
})
/** What was lost since the last report. */
export type LossSummary = Readonly<ReturnType<typeof noLosses>>

const FINAL_COUNTERS = {
  overflow: "finalOverflowDropped",
  refused: "finalRefusedDropped",
  sessionEnd: "finalSessionEndDropped",
} as const

/** Counts the lines of one call that were delivered and lost. */
export const makeTranscriptLedger = () => {
  const stats = noDeliveries()
  let unreported = noLosses()
  return {
    stats: (): DeliveryStats => ({ ...stats }),

    recordPost: ({ isFinal }: TranscriptChunk, isDelivered: boolean): void =>
      void stats[isDelivered ? (isFinal ? "finalsDelivered" : "partialsDelivered") : "postFailures"]++,

    recordLoss: ({ isFinal }: TranscriptChunk, cause: LossCause): void => {
      stats[isFinal ? "finalsLost" : "partialsLost"]++
      unreported[isFinal ? "finalDropped" : "interimDropped"]++
      if (isFinal) unreported[FINAL_COUNTERS[cause]]++
    },

    /** Null if nothing was lost since the last report. */
    takeLosses: (): LossSummary | null => {
      const losses = unreported
      unreported = noLosses()
      return losses.finalDropped + losses.interimDropped > 0 ? losses : null
    },
  }
}
