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

/** When a stream reconnects. */
export interface RetryPolicy extends Backoff {
  /**
   * "full": a random delay from 0 to the full one, so that clients that were disconnected together don't reconnect
   * together. A number: up to that many milliseconds are added.
   */
  readonly jitter?: "full" | number
  /** The delays are reset once a connection has stayed open this long. */
  readonly resetAfterOpenMs?: number
  /** The delays are reset by every event. */
  readonly resetOnEvent?: boolean
  /** Called before and after each delay; false ends the stream for good. Without it the stream retries forever. */
  readonly shouldRetry?: (failure: StreamFailure | null) => boolean
}

/**
 * For streams of changes. Their listeners read their data again after each reconnect, so the delay grows while the stream
 * doesn't stay open, even if it can be opened each time.
 */
export const CHANGES_RETRY: RetryPolicy = { firstMs: 3000, maxMs: 30_000, resetAfterOpenMs: 10_000 }

export const retryDelayMs = (policy: RetryPolicy, attempt: number, random: () => number): number => {
  const { jitter = 0 } = policy
  const delayMs = backoffMs(policy, attempt)
  return jitter === "full" ? random() * delayMs : delayMs + Math.floor(random() * jitter)
}
