import { RegistryContext, scheduleTask } from "@effect/atom-react"
import { cleanup } from "@testing-library/react"
import { AtomRegistry } from "effect/reactivity"
import type { ReactNode } from "react"
import { onTestFinished } from "vitest"
import { resetForceUpgrade } from "#web/api/client/force-upgrade.ts"

/** An atom registry for the running test. When the test ends, the page and its storage are cleared. */
export const testRegistry = (): AtomRegistry.AtomRegistry => {
  const registry = AtomRegistry.make({ scheduleTask })
  onTestFinished(async () => {
    cleanup()
    await Promise.resolve() // The microtasks of an unmounted view still read the registry.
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
