import { RegistryContext, scheduleTask } from "@effect/atom-react"
import { AtomRegistry } from "effect/reactivity"
import type { ReactNode } from "react"
import { onTestFinished } from "vitest"
import { resetForceUpgrade } from "#web/api/client/force-upgrade.ts"
import { currentUserSession, setCurrentUserSession } from "#web/base/auth/user-session.ts"

/** Returns a function that stops the test's unfinished work, such as a poll, as a sign-out does in the app. */
const beginTestSession = (): (() => void) => {
  const session = currentUserSession()
  let isOver = false
  setCurrentUserSession({ ...session, hasEnded: () => isOver || session.hasEnded() })
  return () => {
    isOver = true
    setCurrentUserSession(undefined)
  }
}

/** An atom registry for the running test. When the test ends, the browser's storage is cleared. */
export const testRegistry = (): AtomRegistry.AtomRegistry => {
  const registry = AtomRegistry.make({ scheduleTask })
  const endSession = beginTestSession()
  onTestFinished(async () => {
    await Promise.resolve() // The microtasks of the unmounted view still read the registry.
    endSession()
    registry.dispose()
    resetForceUpgrade()
    localStorage.clear()
    sessionStorage.clear()
  })
  return registry
}

/** A `wrapper` with `testRegistry`, for a synchronous test that needs nothing else of `renderApp`. */
export const freshAtoms = () => {
  const registry = testRegistry()
  return ({ children }: { readonly children: ReactNode }) => (
    <RegistryContext value={registry}>{children}</RegistryContext>
  )
}
