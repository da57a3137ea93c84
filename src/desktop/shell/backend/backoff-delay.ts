export const computeBackoffDelay = (priorFailures: number, baseRetryMs: number, maxRetryMs: number): number =>
  Math.min(baseRetryMs * 2 ** priorFailures, maxRetryMs)
