import { RegistryContext, scheduleTask } from "@effect/atom-react"
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from "@tanstack/react-router"
import { act, cleanup, render, renderHook } from "@testing-library/react"
import { AtomRegistry } from "effect/reactivity"
import type { ReactNode } from "react"
import { onTestFinished, vi } from "vitest"
import { ToastProvider } from "#design-system/toasts/toast-provider.tsx"
import { resetForceUpgrade } from "#web/api/client/force-upgrade.ts"
import { installDesktop } from "./page.ts"

/** A page's store and toasts, until the running test ends. */
const makeHost = (beside?: ReactNode) => {
  const registry = AtomRegistry.make({ scheduleTask })
  onTestFinished(() => {
    cleanup()
    registry.dispose()
    resetForceUpgrade()
    localStorage.clear()
  })
  const wrapper = ({ children }: { readonly children: ReactNode }) => (
    <RegistryContext value={registry}>
      <ToastProvider>
        {children}
        {beside}
      </ToastProvider>
    </RegistryContext>
  )
  return { registry, wrapper }
}

export const show = async (view: ReactNode) => {
  const { registry, wrapper } = makeHost()
  return { registry, ...(await act(async () => render(view, { wrapper }))) }
}

export const showHook = async <A,>(hook: () => A, beside?: ReactNode) => {
  const { registry, wrapper } = makeHost(beside)
  return { registry, ...(await act(async () => renderHook(hook, { wrapper }))) }
}

/** Shows a view at the root of a router that has no screens. */
export const showAt = async (address: string, Root: () => ReactNode) => {
  const history = createMemoryHistory({ initialEntries: [address] })
  const router = createRouter({
    routeTree: createRootRoute({ component: Root, notFoundComponent: () => null }),
    history,
  })
  return { history, ...(await show(<RouterProvider router={router} />)) }
}

export const showHookAt = (address: string, hook: () => void) =>
  showAt(address, () => {
    hook()
    return null
  })

/** The text of the toast that is shown, or null. */
export const toastText = () => document.querySelector("[data-variant]")?.textContent ?? null

/** A main process that answers by channel: with the value, or with what the function gives. Any other channel with `{}`. */
export const installMainProcess = (answers: Readonly<Record<string, unknown>> = {}) => {
  const desktop = installDesktop((channel, payload) => {
    const answer = channel in answers ? answers[channel] : {}
    return typeof answer === "function" ? answer(payload) : answer
  })
  return {
    push: (channel: string, payload: unknown = {}) => act(async () => desktop.push(channel, payload)),
    sentOn: (channel: string) => desktop.sent.filter(([name]) => name === channel).map(([, payload]) => payload),
    channels: () => desktop.sent.map(([channel]) => channel),
    listenerCount: desktop.listenerCount,
  }
}

/** Stops the clock until the running test ends. Requests still travel. Gives the function that moves it on. */
export const stopClock = () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "Date"] })
  onTestFinished(() => void vi.useRealTimers())
  return (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
}

/**
 * The delays of the timeouts set from now until the running test ends. Don't use `vi.spyOn` on a stopped clock: the
 * runner restores every spy once more after the file, which leaves the stopped `setTimeout` to the files that follow.
 */
export const recordTimeouts = (): ReadonlyArray<number> => {
  const delays: Array<number> = []
  const before = globalThis.setTimeout
  globalThis.setTimeout = new Proxy(before, {
    apply: (set, self, args) => (delays.push(args[1]), Reflect.apply(set, self, args)),
  })
  onTestFinished(() => void (globalThis.setTimeout = before))
  return delays
}

/** Like `waitFor`, without the timers that a test may have stopped. */
export const until = async (isDone: () => unknown): Promise<void> => {
  const end = performance.now() + 3000
  while (!isDone()) {
    if (performance.now() > end) throw new Error(`Never came true: ${isDone}`)
    await act(() => new Promise((resolve) => setImmediate(resolve)))
  }
}
