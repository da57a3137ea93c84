import { createRouter, type RouterHistory } from "@tanstack/react-router"
import { parseQuery, stringifyQuery } from "./root/query.ts"
import { routeTree } from "./route-tree.gen.ts"

export const makeRouter = (history?: RouterHistory) =>
  createRouter({
    routeTree,
    parseSearch: parseQuery,
    stringifySearch: stringifyQuery,
    // Errors reach `AppErrorBoundary`, which handles outdated code files.
    disableGlobalCatchBoundary: true,
    ...(history ? { history } : {}),
  })

declare module "@tanstack/react-router" {
  interface Register {
    router: ReturnType<typeof makeRouter>
  }
}
