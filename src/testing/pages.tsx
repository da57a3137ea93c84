import { RegistryContext, scheduleTask } from "@effect/atom-react"
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from "@tanstack/react-router"
import { act, cleanup, render } from "@testing-library/react"
import { AtomRegistry } from "effect/reactivity"
import type { ReactNode } from "react"
import { onTestFinished } from "vitest"
import { parseQuery, stringifyQuery } from "#app-shell/root/query.ts"

/** Shows an address in a router that has only these pages, with a store of its own, until the running test ends. */
export const showPages = async (address: string, pages: Readonly<Record<string, ReactNode>>) => {
  const root = createRootRoute({ notFoundComponent: () => null })
  const routes = Object.entries(pages).map(([path, page]) =>
    createRoute({ getParentRoute: () => root, path, component: () => page }),
  )
  const history = createMemoryHistory({ initialEntries: [address] })
  const router = createRouter({
    routeTree: root.addChildren(routes),
    history,
    parseSearch: parseQuery,
    stringifySearch: stringifyQuery,
  })
  const registry = AtomRegistry.make({ scheduleTask })
  onTestFinished(() => {
    cleanup()
    registry.dispose()
    localStorage.clear()
    sessionStorage.clear()
  })
  await act(async () =>
    render(
      <RegistryContext value={registry}>
        <RouterProvider router={router} />
      </RegistryContext>,
    ),
  )
  return { registry, address: () => history.location.href, goTo: (href: string) => act(async () => history.push(href)) }
}
