import { CAMPAIGN_ATTRIBUTION_KEYS, CLICK_ID_ATTRIBUTION_KEYS, REFERRAL_ATTRIBUTION_KEYS } from "./attribution-keys.ts"

/** Whoever knows the URL of such a page can open what it shows, or sign in with the code that it holds. */
const UNREPORTED_PATH = /^\/auth\/(?:[^/]+\/)*callback(?:\/|$)|^\/share\//i
const INVITATION_PATH = /^\/invite\/./i

/** Their values are fixed choices of the app, or come from a campaign. All others may be text that a user typed. */
const REPORTED_QUERY_KEYS = new Set<string>([
  "closeto",
  "connector",
  "from",
  "page",
  "tab",
  "type",
  "welcome",
  ...CAMPAIGN_ATTRIBUTION_KEYS,
  ...CLICK_ID_ATTRIBUTION_KEYS,
  ...REFERRAL_ATTRIBUTION_KEYS,
])

/** An id opens nothing by itself. It isn't worth reporting, but does no harm in a recorded URL. */
const ID_QUERY_KEYS = new Set(["artifactid", "sessionid", "skillid", "thread", "threadid", "workspaceid"])

export const isUnreportedPath = (path: string): boolean => UNREPORTED_PATH.test(path)

export const reportedQuery = (query: string): Record<string, string> | undefined => {
  const entries = [...new URLSearchParams(query)].filter(([key]) => REPORTED_QUERY_KEYS.has(key.toLowerCase()))
  return entries.length > 0 ? Object.fromEntries(entries) : undefined
}

/** Whether a vendor's library that reports the page's whole URL must not run on the page. */
export const isPrivateAddress = (path: string, query: string): boolean =>
  isUnreportedPath(path) ||
  INVITATION_PATH.test(path) ||
  [...new URLSearchParams(query).keys()]
    .map((key) => key.toLowerCase())
    .some((key) => !REPORTED_QUERY_KEYS.has(key) && !ID_QUERY_KEYS.has(key))
