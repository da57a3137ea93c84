// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderPageHook } from "#testing/render-app.tsx"
import { settingsModalAtom } from "#web/settings/settings-modal-state.ts"
import { useCloseOnBack } from "./use-close-on-back.ts"

// Leaving the settings address closes the dialog, while moving between two settings addresses
// keeps it open.
test.each([
  ["/threads", false],
  ["/settings?tab=skills", true],
])("after Back to %s the settings dialog is open: %s", async (previous, isOpen) => {
  const { goTo, history, registry } = await renderPageHook(useCloseOnBack, { at: previous })
  act(() => registry.set(settingsModalAtom, { open: true }))
  await goTo("/settings")
  // The navigation to the settings is a push, which must not close the dialog.
  expect(registry.get(settingsModalAtom).open).toBe(true)
  // Back is not blocked here, because the current location is a settings path.
  await act(async () => history.back())
  expect([history.location.href, registry.get(settingsModalAtom).open]).toEqual([previous, isOpen])
})
