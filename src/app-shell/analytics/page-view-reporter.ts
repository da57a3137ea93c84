import type { AnyRouter } from "@tanstack/react-router"
import type { Analytics } from "#web/base/analytics/analytics.ts"

/** The URLs of these pages are secrets. */
const UNREPORTED_PATH = /^\/auth\/(?:[^/]+\/)*callback(?:\/|$)|^\/share\//i

/** These can carry tokens, ids, e-mail addresses or somebody's first message. */
const UNREPORTED_QUERY_KEYS = new Set([
  "code",
  "state",
  "token",
  "id_token",
  "access_token",
  "refresh_token",
  "initialmessage",
  "workspaceid",
  "threadid",
  "sessionid",
  "artifactid",
  "skillid",
  "email",
  "invite",
  "invitecode",
  "attachmenttransferid",
  "returnto",
])

const reportedQuery = (text: string): Record<string, string> | undefined => {
  const entries = [...new URLSearchParams(text)].filter(([key]) => !UNREPORTED_QUERY_KEYS.has(key.toLowerCase()))
  return entries.length > 0 ? Object.fromEntries(entries) : undefined
}

/** Only a route's pattern leaves the browser, never the path with its ids. */
const patternOf = (router: AnyRouter, path: string): string => {
  const [, routeParams, foundRoute] = router.getMatchedRoutes(path)
  // The router also matches a route that fits only the beginning of the path, and puts the rest under "**".
  return foundRoute && !routeParams["**"] ? foundRoute.fullPath : "(unmatched)"
}

export const makePageViewReporter = (analytics: Pick<Analytics, "page">) => {
  const onRouteChange: Analytics["page"] = (route, queryParams) => analytics.page(route, queryParams)
  return {
    onRouteChange,
    subscribeToRouter: (router: AnyRouter) => ({
      unsubscribe: router.subscribe("onLoad", ({ toLocation: { pathname, searchStr } }) => {
        if (!UNREPORTED_PATH.test(pathname)) onRouteChange(patternOf(router, pathname), reportedQuery(searchStr))
      }),
    }),
  }
}
