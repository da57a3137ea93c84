import { computeBackoffDelay } from "../backend/backoff-delay.ts"

const FIRST_REFUSAL_PAUSE_MS = 60_000
const MAX_REFUSAL_PAUSE_MS = 60 * 60_000

/**
 * Limits the refreshes that refused tokens cause. If the backend refuses a new token too, such as that of a removed team
 * member, another one won't help. Every new token also makes the app read its data again, so without the pause each
 * refusal would lead to more requests. The pause grows while no new token is accepted.
 */
export const makeRefusalPause = (now: () => number) => {
  let receivedAt = -Infinity
  let refusedInARow = 0
  let isNewRefused = false
  return {
    onNewToken: (): void => {
      refusedInARow = isNewRefused ? refusedInARow + 1 : 0
      isNewRefused = false
      receivedAt = now()
    },
    /** Returns whether the refused token is worth a refresh. */
    noteRefusal: (): boolean => {
      const ageMs = now() - receivedAt
      const pauseMs = computeBackoffDelay(refusedInARow, FIRST_REFUSAL_PAUSE_MS, MAX_REFUSAL_PAUSE_MS)
      const isNew = ageMs >= 0 && ageMs < pauseMs
      isNewRefused ||= isNew
      return !isNew
    },
  }
}
