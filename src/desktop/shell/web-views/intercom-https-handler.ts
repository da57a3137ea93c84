import { Effect } from "effect"
import type { RunFork } from "../../common/run-fork.ts"
import type { Schedule } from "../../common/timers.ts"
import type { SessionFetch } from "../../platform/web-view-session.ts"
import { forwardBounded, type UpstreamTracker } from "./bounded-forwarding.ts"
import { type ExhaustionWatchdog, failureClassOf, hostOf } from "./exhaustion-watchdog.ts"
import { INTERCOM, INTERCOM_ORIGIN } from "./outside-hosts.ts"

export const HEADER_WAIT_MS = 60_000
/** An upload is answered only once all of it has been sent. */
export const HEADER_WAIT_WITH_BODY_MS = 600_000
const FAILURE_LOG_SPACING_MS = 5000

export interface HandlerFailure {
  readonly branch: "passthrough" | "intercom-rewrite"
  readonly url: string
  readonly error: unknown
}

const withWebReferer = (form: string): string =>
  form
    .replace(/referer=orvo%3A%2F%2Fdesktop[^&]*/gi, `referer=${encodeURIComponent(INTERCOM_ORIGIN)}`)
    .replace(/referer=orvo:\/\/desktop[^&]*/gi, `referer=${INTERCOM_ORIGIN}`)

/**
 * The messenger sends the URL of its page in the body of its POST requests, and its backend rejects ours. Electron can
 * change a request's body only in a handler for all https traffic, so every other request passes through here too.
 */
export const createIntercomHttpsHandler = (deps: {
  readonly fetch: SessionFetch
  readonly tracker: UpstreamTracker
  readonly onFailure?: (failure: HandlerFailure) => void
  readonly scheduleTimeout?: Schedule
}) => {
  const forward = (headerWaitMs: number, input: string | Request, init?: RequestInit) =>
    forwardBounded(deps.tracker, headerWaitMs, (signal) => deps.fetch(input, { ...init, signal }), deps.scheduleTimeout)

  // Electron's fetch must not get the page's body as a stream: it leaves that stream's failure unhandled, so that an
  // interrupted upload would end the app, and it copies the chunks in quadratic time.
  const passThrough = async (request: Request) =>
    request.body
      ? forward(HEADER_WAIT_WITH_BODY_MS, request, { body: await request.arrayBuffer() })
      : forward(HEADER_WAIT_MS, request)

  const rewrite = async (request: Request) => {
    const headers = new Headers(request.headers)
    headers.delete("content-length")
    const body = withWebReferer(await request.text())
    return forward(HEADER_WAIT_WITH_BODY_MS, request.url, { method: "POST", headers, body })
  }

  return async (request: Request): Promise<Response> => {
    const { method, url } = request
    const isMessengerPost = method === "POST" && URL.parse(url)?.hostname === INTERCOM.apiHost
    try {
      return await (isMessengerPost ? rewrite(request) : passThrough(request))
    } catch (error) {
      deps.onFailure?.({ branch: isMessengerPost ? "intercom-rewrite" : "passthrough", url, error })
      return isMessengerPost ? new Response(null, { status: 502 }) : Response.error()
    }
  }
}

/**
 * Reports every failure to the watchdog but logs only a few, because a page without network fails hundreds of times.
 */
export const makeHandlerFailureReporter = (deps: {
  readonly report: ExhaustionWatchdog["report"]
  readonly now: () => number
  readonly runFork: RunFork
}) => {
  const loggedAt = new Map<string, number>()
  return ({ branch, error, url }: HandlerFailure): void => {
    const failureClass = failureClassOf(error)
    const host = hostOf(url)
    deps.report(failureClass, host)
    const now = deps.now()
    if (now - (loggedAt.get(host) ?? -Infinity) < FAILURE_LOG_SPACING_MS) return
    loggedAt.set(host, now)
    const warning = Effect.logWarning("[desktop] https handler fetch failed")
    deps.runFork(Effect.annotateLogs(warning, { branch, failureClass, host }))
  }
}
