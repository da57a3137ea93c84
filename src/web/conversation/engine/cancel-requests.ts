import { Effect } from "effect"
import { cancelGeneration } from "./agent-requests.ts"

/** The longest that a send waits for the answer to a cancel. */
export const CANCEL_WAIT_MS = 10_000

/** Stops a thread's reply on the backend. */
export const makeCancelRequests = (threadId: string, warn: (text: string, details: object) => void) => {
  let answers: Promise<unknown> = Promise.resolve()
  let isStopLost = false

  return {
    /** Resolves to undefined when the request fails. `isCurrent`: no run has begun since. */
    cancel: (initiator: "user" | "give-up", isCurrent: () => boolean) => {
      const answered = cancelGeneration(threadId, initiator).then(
        (outcome) => {
          isStopLost = false
          return outcome
        },
        (error: unknown) => {
          isStopLost ||= initiator === "user" && isCurrent()
          warn(`cancelGeneration on ${initiator === "user" ? "user cancel" : "give-up"} failed`, { error })
        },
      )
      const waited = Effect.timeoutOption(
        Effect.promise(() => answered),
        CANCEL_WAIT_MS,
      )
      answers = Promise.all([answers, Effect.runPromise(waited)])
      return answered
    },
    /** Settles when every request so far has been answered, or has taken too long. */
    answers: () => answers,
    /** The user's stop got no answer, so the reply may go on. The cancel is repeated before anything else is asked. */
    isStopLost: () => isStopLost,
    /** Another turn has begun, which a repeated cancel would stop. */
    forgetStop: () => void (isStopLost = false),
  }
}
