// @vitest-environment happy-dom
import { createMemoryHistory, createRootRoute, createRoute, createRouter } from "@tanstack/react-router"
import { expect, test } from "vitest"
import { makePageViewReporter } from "./page-view-reporter.ts"

test.each([
  ["/threads/42?tab=notes&SessionId=7", [["/threads/$threadId", { tab: "notes" }]]],
  ["/threads/42?returnTo=%2Fhome", [["/threads/$threadId", undefined]]],
  ["/threads/42?search=jonas%40ostrel.example", [["/threads/$threadId", undefined]]],
  ["/threads/42/more", [["(unmatched)", undefined]]],
  ["/authors/callback", [["(unmatched)", undefined]]],
  ["/auth/callback?code=1", []],
  ["/AUTH/a/b/Callback/", []],
  ["/Share/token", []],
])("a load of %s reports %j", async (address, reported) => {
  const root = createRootRoute()
  const routeTree = root.addChildren([createRoute({ getParentRoute: () => root, path: "/threads/$threadId" })])
  const router = createRouter({ routeTree, history: createMemoryHistory({ initialEntries: [address] }) })
  const views: Array<unknown> = []
  makePageViewReporter({ page: (...view) => views.push(view) }).subscribeToRouter(router)
  await router.load()
  expect(views).toEqual(reported)
})
