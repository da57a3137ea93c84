import { RegistryContext } from "@effect/atom-react"
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from "@tanstack/react-router"
import { act, render } from "@testing-library/react"
import { createContext, type ReactNode, use, useLayoutEffect } from "react"
import { parseQuery, stringifyQuery } from "#app-shell/root/query.ts"
import { TooltipProvider } from "#design-system/menus/tooltip-provider.tsx"
import { ToastProvider } from "#design-system/toasts/toast-provider.tsx"
import type { LocalBackend } from "#local/backend/server.ts"
import type { FeatureFlagKey } from "#web/base/flags/feature-flags.ts"
import { testRegistry } from "./atoms.tsx"
import { FixedFlags } from "./flags.tsx"
import { connectToLocalBackend } from "./local-backend.ts"

export interface PageOptions {
  /** The URL that the router starts at. */
  readonly at?: string
  /** Views by route path, such as "/threads/$id", in place of the one view that shows at every URL. */
  readonly routes?: Readonly<Record<string, ReactNode>>
  readonly flags?: Partial<Record<FeatureFlagKey, unknown>>
}

export interface AppOptions extends PageOptions {
  /** Who is signed in; Mara when absent. */
  readonly userId?: string
  /** From `connectToLocalBackend()`, when the test prepares data or faults before the first render. */
  readonly backend?: LocalBackend
}

interface HookOptions<Props> {
  readonly props?: Props
  /** Rendered next to the hook's component. */
  readonly beside?: ReactNode
}

const NO_FLAGS = {}
const ViewContext = createContext<ReactNode>(null)
const View = () => use(ViewContext)

const routeTreeOf = (routes: PageOptions["routes"]) => {
  const root = createRootRoute({ ...(!routes && { component: View }), notFoundComponent: () => null })
  return root.addChildren(
    Object.entries(routes ?? {}).map(([path, view]) =>
      createRoute({ getParentRoute: () => root, path, component: () => view }),
    ),
  )
}

/** `renderApp` without its backend and sign-in, for a test that needs none or arranges its own. */
export const renderPage = async (view: ReactNode, { at = "/", flags = NO_FLAGS, routes }: PageOptions = {}) => {
  const registry = testRegistry()
  const history = createMemoryHistory({ initialEntries: [at] })
  const router = createRouter({
    routeTree: routeTreeOf(routes),
    history,
    parseSearch: parseQuery,
    stringifySearch: stringifyQuery,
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
  const { container, rerender, unmount } = await act(async () => render(view, { wrapper }))
  return {
    registry,
    history,
    container,
    rerender,
    unmount,
    address: () => history.location.href,
    goTo: (href: string) => act(async () => history.push(href)),
  }
}

/** `renderPage` for a hook: `result.current` is what it returned last. */
export const renderPageHook = async <A, Props = void>(
  useSubject: (props: Props) => A,
  options: PageOptions & HookOptions<Props> = {},
) => {
  const result = { current: undefined as A }
  const report = (value: A) => void (result.current = value)
  const Subject = ({ props }: { readonly props: Props }) => {
    const value = useSubject(props)
    useLayoutEffect(() => report(value))
    return options.beside
  }
  const page = await renderPage(<Subject props={options.props as Props} />, options)
  return { ...page, result, rerender: (props: Props) => page.rerender(<Subject props={props} />) }
}

const backendFor = async ({ backend: given, userId }: AppOptions) => {
  const backend = given ?? (await connectToLocalBackend(userId === undefined ? {} : { userId }))
  return { backend, controls: backend.controls, world: backend.world }
}

/** Renders a view with everything that the app puts around it, signed in to a local backend, until the test ends. */
export const renderApp = async (view: ReactNode, options: AppOptions = {}) => ({
  ...(await backendFor(options)),
  ...(await renderPage(view, options)),
})

/** `renderApp` for a hook. */
export const renderAppHook = async <A, Props = void>(
  useSubject: (props: Props) => A,
  options: AppOptions & HookOptions<Props> = {},
) => ({ ...(await backendFor(options)), ...(await renderPageHook(useSubject, options)) })
