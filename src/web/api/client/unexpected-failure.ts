/*
 * Reports failed API requests to analytics, leaving out the failures that count as normal. The
 * exported function first asks whether the failure is expected and stops there if so. Otherwise it
 * sends one event with the status, a coarse bucket, the method and the path.
 */
import { parseUrlSafely } from "#contract/common/url.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"

interface Failure {
  readonly name?: string | undefined
  readonly status?: number | undefined
  readonly message?: string | undefined
}

interface FailedRequest {
  readonly url?: string | undefined
  readonly method?: string | undefined
}

interface ReportOptions {
  /** The error statuses that are expected, besides 401. Without it, every 4xx is. */
  readonly expectedStatuses?: ReadonlyArray<number> | undefined
}

/**
 * Checks the absent status first, then the higher bound, so 503 gives "server_error", 404
 * "client_error" and 302 "unknown".
 */
const failureBucket = (status: number | undefined) => {
  if (status === undefined) return "network_error"
  if (status >= 500) return "server_error"
  return status >= 400 ? "client_error" : "unknown"
}

/**
 * A given list replaces the 4xx default instead of extending it: with [404], a 409 is reported,
 * and with an empty list every status but 401 is. A failure without a status is reported unless it
 * was an abort.
 */
const isExpected = ({ name, status }: Failure, { expectedStatuses }: ReportOptions): boolean => {
  if (name === "AbortError" || status === 401) return true
  if (status === undefined) return false
  return expectedStatuses?.includes(status) ?? failureBucket(status) === "client_error"
}

/** The query string is removed, because it can contain text that a user typed. */
const urlPath = (url = ""): string | null =>
  url.startsWith("/") ? url.replace(/[?#].*/s, "") : (parseUrlSafely(url)?.pathname ?? null)

export const reportUnexpectedApiFailure = (
  failure: Failure,
  request: FailedRequest,
  options: ReportOptions = {},
): void => {
  if (isExpected(failure, options)) return
  getAnalytics().trackEvent("app.api.unexpected_failure", {
    status: failure.status ?? null,
    failureBucket: failureBucket(failure.status),
    urlPath: urlPath(request.url),
    method: request.method ?? null,
  })
}
