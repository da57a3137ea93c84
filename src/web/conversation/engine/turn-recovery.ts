import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { type AgentDisplayState, INITIAL_DISPLAY_STATE } from "./agent-display.ts"
import { isGenerationActive, LIVENESS_TIMEOUT_MS } from "./agent-requests.ts"
import type { StreamRun } from "./stream-run.ts"
import type { StreamLoss } from "./turn-failures.ts"

export const MAX_HANDBACKS = 3

/** A lost turn that may still run on the backend. It is left to the idle poll, and looks slow meanwhile. */
interface Handback {
  readonly loss: StreamLoss
  readonly display: AgentDisplayState
}

/** One turn's attempts at recovery. */
interface RecoveryRecord {
  readonly handback: Handback | null
  /** Polls that found nothing of the turn that was handed back. */
  readonly failedChecks: number
  /** Hand-backs since the last progress. */
  readonly suppressed: number
  /** The most events that one run has delivered. A replay repeats the old ones, so only more than that is progress. */
  readonly progressMark: number
}

type RecoveryEvent =
  /** The stream has delivered its nth event. */
  | { readonly type: "STREAM_EVENT"; readonly count: number }
  | { readonly type: "HANDED_BACK"; readonly handback: Handback }
  /** The turn that was just handed back still runs on the backend, as far as is known. */
  | { readonly type: "STILL_RUNNING" }
  | { readonly type: "CHECK_FAILED" }
  | { readonly type: "TURN_OVER" }

const FRESH: RecoveryRecord = { handback: null, failedChecks: 0, suppressed: 0, progressMark: 0 }

const nextRecord = (now: RecoveryRecord, event: RecoveryEvent): RecoveryRecord => {
  switch (event.type) {
    case "STREAM_EVENT":
      return event.count > now.progressMark ? { ...FRESH, progressMark: event.count } : { ...now, handback: null }
    case "HANDED_BACK":
      return { ...now, handback: event.handback, failedChecks: 0 }
    case "STILL_RUNNING":
      return { ...now, suppressed: now.suppressed + 1 }
    case "CHECK_FAILED":
      return { ...now, failedChecks: now.failedChecks + 1 }
    case "TURN_OVER":
      return FRESH
  }
}

/** What the recovery does with the turn that it recovers. */
interface LostTurn {
  readonly warn: (text: string, details: object) => void
  /** Follows the turn's replay. `onNothing` gets the text of a replay that brought nothing else. */
  readonly replay: (plan: {
    readonly kind: "recovery" | "attach"
    readonly carriedText?: string
    readonly onNothing?: ((text: string) => void) | undefined
  }) => void
  readonly show: (display: AgentDisplayState) => void
  /** Leaves the turn to the idle poll. */
  readonly rest: () => void
  /** Completes the turn with its stored reply, if there is one. */
  readonly unlessStored: (onMissing: () => void) => Promise<void>
  /** Shows the error. */
  readonly fail: (loss: StreamLoss) => void
  /** Shows the error, and stops the user's turn on the backend. */
  readonly giveUp: (loss: StreamLoss) => void
  /** The function that it returns tells whether no run has begun and no turn has ended since. */
  readonly watchCounter: () => () => boolean
}

/** Recovers a thread's lost turns: by a replay, then by its stored reply, and by the idle poll while it may still run. */
export const makeTurnRecovery = (threadId: string, turn: LostTurn) => {
  let record = FRESH
  const dispatch = (event: RecoveryEvent) => void (record = nextRecord(record, event))
  const { warn } = turn
  const track = (name: string, details: object) =>
    getAnalytics().trackEvent(`agent.stream.${name}`, { threadId, ...details })

  const handBack = async (loss: StreamLoss, text: string) => {
    const slow = { isGenerating: true, isSlow: true, isStreaming: text !== "", streamedContent: text }
    const handback: Handback = { loss, display: { ...INITIAL_DISPLAY_STATE, ...slow } }
    dispatch({ type: "HANDED_BACK", handback })
    turn.show(handback.display)

    const isCurrent = turn.watchCounter()
    const mayBeAlive = await isGenerationActive(threadId, LIVENESS_TIMEOUT_MS).catch((error: unknown) => {
      warn("give-up liveness check failed", { error })
      return true
    })
    if (!isCurrent()) return
    if (!mayBeAlive) return turn.unlessStored(() => turn.giveUp(loss))
    dispatch({ type: "STILL_RUNNING" })
    if (record.suppressed > MAX_HANDBACKS) turn.fail(loss)
    else turn.rest()
  }

  const countFailedCheck = () => {
    const { handback } = record
    if (!handback) return
    dispatch({ type: "CHECK_FAILED" })
    if (record.failedChecks > MAX_HANDBACKS) turn.fail(handback.loss)
    else turn.show(handback.display)
  }

  return {
    handback: () => record.handback,
    noteEvents: (count: number) => dispatch({ type: "STREAM_EVENT", count }),
    endTurn: () => dispatch({ type: "TURN_OVER" }),

    recover: (run: StreamRun, loss: StreamLoss) => {
      const { reason } = loss
      warn("recovering dropped in-thread stream", { reason })
      track("recovery_attempted", { reason })
      turn.replay({
        kind: "recovery",
        carriedText: run.text(),
        onNothing: (replayed) => {
          warn("recovery found nothing buffered", { reason })
          track("recovery_gave_up", { reason, cause: "empty" })
          if (loss.error?.code === "contention") return turn.fail(loss)
          void handBack(loss, replayed.length > run.text().length ? replayed : run.text())
        },
      })
    },
    /** The replay of a lost turn was lost itself. */
    noteLostReplay: ({ reason }: StreamLoss) => {
      warn("recovery attempt did not produce a result", { reason })
      track("recovery_gave_up", { reason, cause: "inconclusive" })
    },

    /** Follows the turn that runs on the backend. It may be the one that was handed back. */
    attach: () => turn.replay({ kind: "attach", onNothing: record.handback ? countFailedCheck : undefined }),
    countFailedCheck,
    /** No turn runs on the backend. One that was handed back has ended, and its reply is stored or can be replayed. */
    noteNoneRunning: () => {
      const { handback } = record
      if (!handback) return
      // If the replay brings nothing either, asking again wouldn't.
      const replayOnce = () => turn.replay({ kind: "attach", onNothing: () => turn.fail(handback.loss) })
      void turn.unlessStored(replayOnce)
    },
  }
}
