import { RegistryContext, scheduleTask } from "@effect/atom-react"
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from "@tanstack/react-router"
import { act, cleanup, render } from "@testing-library/react"
import { AtomRegistry } from "effect/reactivity"
import { createContext, type ReactNode, use, useLayoutEffect } from "react"
import { onTestFinished } from "vitest"
import { parseQuery, stringifyQuery } from "#app-shell/root/query.ts"
import { TooltipProvider } from "#design-system/menus/tooltip-provider.tsx"
import { ToastProvider } from "#design-system/toasts/toast-provider.tsx"
import type { LocalBackend } from "#local/backend/server.ts"
import { resetForceUpgrade } from "#web/api/client/force-upgrade.ts"
import type { FeatureFlagKey } from "#web/base/flags/feature-flags.ts"
import { FixedFlags } from "./flags.tsx"
import { connectToLocalBackend } from "./local-backend.ts"

export interface AppOptions {
  /** The URL that the router starts at. */
  readonly at?: string
  /** Who is signed in; Mara when absent. */
  readonly userId?: string
  readonly flags?: Partial<Record<FeatureFlagKey, unknown>>
  /** From `connectToLocalBackend()`, when the test prepares data or faults before the first render. */
  readonly backend?: LocalBackend
}

const NO_FLAGS = {}
const ViewContext = createContext<ReactNode>(null)
const View = () => use(ViewContext)

/** Renders a view with everything that the app puts around it, signed in to a local backend, until the test ends. */
export const renderApp = async (view: ReactNode, { at = "/", flags = NO_FLAGS, userId, ...given }: AppOptions = {}) => {
  const backend = given.backend ?? (await connectToLocalBackend(userId === undefined ? {} : { userId }))
  const registry = AtomRegistry.make({ scheduleTask })
  const history = createMemoryHistory({ initialEntries: [at] })
  const router = createRouter({
    routeTree: createRootRoute({ component: View, notFoundComponent: () => null }),
    history,
    parseSearch: parseQuery,
    stringifySearch: stringifyQuery,
  })
  onTestFinished(() => {
    cleanup()
    registry.dispose()
    resetForceUpgrade()
    localStorage.clear()
    sessionStorage.clear()
  })

  const wrapper = ({ children }: { readonly children: ReactNode }) => (
    <RegistryContext value={registry}>
      <FixedFlags values={flags}>
        <TooltipProvider>
          <ToastProvider>
            <ViewContext value={children}>
              <RouterProvider router={router} />
            </ViewContext>
          </ToastProvider>
        </TooltipProvider>
      </FixedFlags>
    </RegistryContext>
  )
  const { rerender, unmount } = await act(async () => render(view, { wrapper }))
  const { controls, world } = backend
  return {
    backend,
    controls,
    world,
    registry,
    rerender,
    unmount,
    address: () => history.location.href,
    goTo: (href: string) => act(async () => history.push(href)),
  }
}

/** `renderApp` for a hook: `result.current` is what it returned last. */
export const renderAppHook = async <A, Props = undefined>(
  useSubject: (props: Props) => A,
  options: AppOptions & { readonly props?: Props } = {},
) => {
  const result = { current: undefined as A }
  const report = (value: A) => void (result.current = value)
  const Subject = ({ props }: { readonly props: Props }) => {
    const value = useSubject(props)
    useLayoutEffect(() => report(value))
    return null
  }
  const app = await renderApp(<Subject props={options.props as Props} />, options)
  return { ...app, result, rerender: (props: Props) => app.rerender(<Subject props={props} />) }
}
