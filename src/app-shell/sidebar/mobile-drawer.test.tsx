// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { renderPage } from "#testing/render-app.tsx"
import { MobileDrawer } from "./mobile-drawer.tsx"

test("Back closes the drawer, and a navigation of the app doesn't", async () => {
  const onClose = vi.fn<() => void>()
  const { goTo, history } = await renderPage(
    <MobileDrawer open onClose={onClose}>
      Threads
    </MobileDrawer>,
  )
  await goTo("/threads")
  expect(onClose).not.toHaveBeenCalled()
  await act(async () => history.back())
  expect(onClose).toHaveBeenCalledOnce()
})
