import type { AnyRouter } from "@tanstack/react-router"
import type { Analytics } from "#web/base/analytics/analytics.ts"
import { isUnreportedPath, reportedQuery } from "#web/base/analytics/private-address.ts"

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
        if (!isUnreportedPath(pathname)) onRouteChange(patternOf(router, pathname), reportedQuery(searchStr))
      }),
    }),
  }
}
