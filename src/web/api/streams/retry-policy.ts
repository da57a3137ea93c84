/** Delays that double from `firstMs` up to `maxMs`. */
export interface Backoff {
  readonly firstMs: number
  readonly maxMs: number
}

export const backoffMs = ({ firstMs, maxMs }: Backoff, attempt: number): number =>
  Math.min(firstMs * 2 ** attempt, maxMs)

/** Why a connection ended. Null in its place means that the server closed the stream normally. */
export interface StreamFailure {
  readonly message: string
  readonly status?: number | undefined
  /** The backend's error code, or "defect" for an error in our own code. */
  readonly code?: string | undefined
}

/** When a stream reconnects. The delays begin anew when the user or the network comes back. */
export interface RetryPolicy extends Backoff {
  /** This many delays pass before they begin to double. */
  readonly steadyAttempts?: number
  /**
   * How much of each delay is random, so that clients that were disconnected together don't reconnect together: 0.4 gives
   * 60 to 100 % of the delay.
   */
  readonly jitter?: number
  /** At most this much is added to each delay, at random. */
  readonly addedJitterMs?: number
  /** The delays are reset once a connection has stayed open this long. */
  readonly resetAfterOpenMs?: number
  /** The delays are reset by every event. */
  readonly resetOnEvent?: boolean
  /** Called before and after each delay; false ends the stream for good. Without it the stream retries forever. */
  readonly shouldRetry?: (failure: StreamFailure | null) => boolean
  /**
   * Whether the stream does without a connection where they are few, because its listeners can read again instead:
   * `onOpen` is then called every ten seconds. Other streams only do so while the page is hidden.
   */
  readonly givesWay?: () => boolean
}

/**
 * For streams of changes: every 3 to 5 s in the first minute, then less and less often, up to every 18 to 30 s. Their
 * listeners read their data again after each reconnect, so this also holds while the stream opens but doesn't stay open.
 */
export const CHANGES_RETRY: RetryPolicy = {
  firstMs: 5000,
  maxMs: 30_000,
  steadyAttempts: 20,
  jitter: 0.4,
  resetAfterOpenMs: 10_000,
  givesWay: () => true,
}

export const retryDelayMs = (policy: RetryPolicy, attempt: number, random: () => number): number => {
  const { addedJitterMs = 0, jitter = 0, steadyAttempts = 0 } = policy
  const delayMs = backoffMs(policy, Math.max(0, attempt - steadyAttempts))
  const drawn = random()
  return delayMs * (1 - jitter + jitter * drawn) + addedJitterMs * drawn
}
