import type { TranscriptChunk } from "#contract/capture/transcript.ts"
import { putBounded, takeEntry } from "./bounded-map.ts"

const MAX_TRACKED_DELIVERY_SESSIONS = 20

export interface QueuedChunk {
  readonly chunk: TranscriptChunk
  readonly enqueuedAt: number
  readonly sessionId: string
}

export type LossCause = "overflow" | "aged" | "sessionEnd"
type Losses = Record<LossCause, number>

interface LossTally {
  readonly interim: Losses
  readonly final: Losses
  /** Set when the session is over. More will be lost until the recording stops, and one report includes it all. */
  deferUntilSessionChange: boolean
}

const noLosses = (): LossTally => ({
  interim: { overflow: 0, aged: 0, sessionEnd: 0 },
  final: { overflow: 0, aged: 0, sessionEnd: 0 },
  deferUntilSessionChange: false,
})

const noDeliveries = () => ({
  finalsDelivered: 0,
  partialsDelivered: 0,
  postFailures: 0,
  finalsLost: 0,
  partialsLost: 0,
})
export type DeliveryStats = Readonly<ReturnType<typeof noDeliveries>>

const total = ({ aged, overflow, sessionEnd }: Losses): number => aged + overflow + sessionEnd

const summarize = (sessionId: string, { final, interim }: LossTally) => ({
  sessionId,
  interimDropped: total(interim),
  finalDropped: total(final),
  finalOverflowDropped: final.overflow,
  finalAgedDropped: final.aged,
  finalSessionEndDropped: final.sessionEnd,
  interimOverflowDropped: interim.overflow,
  interimAgedDropped: interim.aged,
  interimSessionEndDropped: interim.sessionEnd,
})
export type LossSummary = Readonly<ReturnType<typeof summarize>>

/** Counts the transcript chunks that were delivered and lost, for each backend session. */
export const makeTranscriptLedger = (onLosses: (summary: LossSummary) => void) => {
  const tallies = new Map<string, LossTally>()
  const stats = new Map<string, ReturnType<typeof noDeliveries>>()
  /** Chunks that were dropped while they were being posted. Whether they are lost is known only when the post ends. */
  const pendingLosses = new Map<QueuedChunk, LossCause>()

  const statsOf = (sessionId: string) =>
    stats.get(sessionId) ?? putBounded(stats, sessionId, noDeliveries(), MAX_TRACKED_DELIVERY_SESSIONS)

  const recordLoss = (cause: LossCause, { chunk, sessionId }: QueuedChunk): void => {
    const tally = tallies.get(sessionId) ?? noLosses()
    tallies.set(sessionId, tally)
    tally[chunk.isFinal ? "final" : "interim"][cause]++
    statsOf(sessionId)[chunk.isFinal ? "finalsLost" : "partialsLost"]++
  }

  const report = (sessionId: string): void => {
    const tally = takeEntry(tallies, sessionId)
    if (tally !== undefined) onLosses(summarize(sessionId, tally))
  }

  const reportEnded = (sessionId: string): void => {
    if (![...pendingLosses.keys()].some((item) => item.sessionId === sessionId)) report(sessionId)
  }

  return {
    recordLoss,
    reportEnded,
    suspectLoss: (cause: LossCause, item: QueuedChunk): void => void pendingLosses.set(item, cause),

    recordPostEnded: (item: QueuedChunk, isDelivered: boolean, activeSessionId: string | null): void => {
      const counter = item.chunk.isFinal ? "finalsDelivered" : "partialsDelivered"
      statsOf(item.sessionId)[isDelivered ? counter : "postFailures"]++
      const cause = takeEntry(pendingLosses, item)
      if (cause === undefined) return
      if (!isDelivered) recordLoss(cause, item)
      if (item.sessionId !== activeSessionId) reportEnded(item.sessionId)
    },

    deferReport: (sessionId: string): void => {
      const tally = tallies.get(sessionId)
      if (tally !== undefined) tally.deferUntilSessionChange = true
    },

    reportUnlessDeferred: (sessionId: string): void => {
      if (tallies.get(sessionId)?.deferUntilSessionChange === false) report(sessionId)
    },

    reportAllBut: (activeSessionId: string | null): void => {
      for (const sessionId of [...tallies.keys()]) if (sessionId !== activeSessionId) reportEnded(sessionId)
    },

    reportPendingAsLost: (): void => {
      for (const [item, cause] of pendingLosses) {
        pendingLosses.delete(item)
        recordLoss(cause, item)
        reportEnded(item.sessionId)
      }
    },

    takeStats: (sessionId: string): DeliveryStats => takeEntry(stats, sessionId) ?? noDeliveries(),
  }
}
