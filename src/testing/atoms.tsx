import { RegistryContext } from "@effect/atom-react"
import { cleanup, renderHook } from "@testing-library/react"
import { AtomRegistry } from "effect/reactivity"
import type { ReactNode } from "react"
import { onTestFinished } from "vitest"

/** A `wrapper` for rendering that gives the running test a store of its own, and clears the page when it ends. */
export const freshAtoms = () => {
  const registry = AtomRegistry.make()
  onTestFinished(() => {
    cleanup()
    registry.dispose()
    localStorage.clear()
  })
  return ({ children }: { readonly children: ReactNode }) => (
    <RegistryContext value={registry}>{children}</RegistryContext>
  )
}

export const renderWithAtoms = <Result,>(useSubject: () => Result) => renderHook(useSubject, { wrapper: freshAtoms() })
