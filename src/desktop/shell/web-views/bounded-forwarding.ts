import { type Schedule, scheduleTimeout as realScheduleTimeout } from "../../common/timers.ts"

/** The upstream requests that still wait for their response headers. */
export interface UpstreamTracker {
  readonly track: (request: AbortController) => void
  readonly settle: (request: AbortController) => void
  readonly abortAwaitingHeaders: () => void
}

export const createUpstreamTracker = (): UpstreamTracker => {
  const waiting = new Set<AbortController>()
  return {
    track: (request) => void waiting.add(request),
    settle: (request) => void waiting.delete(request),
    abortAwaitingHeaders: () => {
      const requests = [...waiting]
      waiting.clear() // Cleared first, so that a request that an abort triggers isn't aborted too.
      for (const request of requests) request.abort()
    },
  }
}

/**
 * Electron doesn't pass on a page's cancellation, so an event stream that nobody reads would keep its socket forever.
 */
export const abortUpstreamOnCancel = (response: Response, upstream: AbortController): Response => {
  if (!response.body) return response
  const reader = response.body.getReader()
  const body = new ReadableStream<Uint8Array>({
    pull: async (controller) => {
      const { done, value } = await reader.read()
      if (done) controller.close()
      else controller.enqueue(value)
    },
    cancel: (reason) => {
      upstream.abort()
      return reader.cancel(reason).catch(() => {}) // The abort has already ended the stream.
    },
  })
  const { headers, status, statusText } = response
  return new Response(body, { headers, status, statusText })
}

/** Limits the wait for the headers only, because the body may be a stream that lasts as long as the page. */
export const forwardBounded = async (
  tracker: UpstreamTracker,
  headerWaitMs: number,
  send: (signal: AbortSignal) => Promise<Response>,
  scheduleTimeout: Schedule = realScheduleTimeout,
): Promise<Response> => {
  const upstream = new AbortController()
  tracker.track(upstream)
  const cancelTimer = scheduleTimeout(() => upstream.abort(), headerWaitMs)
  try {
    return abortUpstreamOnCancel(await send(upstream.signal), upstream)
  } catch (error) {
    upstream.abort()
    throw error
  } finally {
    cancelTimer()
    tracker.settle(upstream)
  }
}
