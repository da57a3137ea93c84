// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from "@testing-library/react"
import { Effect } from "effect"
import { expect, onTestFinished, test, vi } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { signInWith } from "#testing/auth-adapter.ts"
import { renderPage } from "#testing/render-app.tsx"
import { logoutAtom } from "#web/account/auth-actions.ts"
import { reloadCurrentUser } from "#web/account/current-user.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { setOnWindow } from "#testing/page.ts"
import { toastText } from "#testing/toasts.ts"
import { messengerSettingsAtom, useSupportWidget } from "./use-support-widget.ts"

const Help = () => <button onClick={useSupportWidget().openWidget}>Help</button>

test("help opens once the messenger knows the user, stays open when the user is reloaded, and closes with the shell", async () => {
  const events = recordAnalytics()
  const commands: Array<ReadonlyArray<unknown>> = []
  setOnWindow("Intercom", (...command: Array<unknown>) => commands.push(command))
  const { controls } = await connectToLocalBackend()
  const body = { appId: "workspace", identityHash: "hash" }
  controls.addFault({ path: "/api/v1/customer-support/config", delayMs: 50, refuse: { status: 200, body } })
  const { registry } = await renderPage(null, { at: "/", routes: { "/": <Help /> } })

  fireEvent.click(screen.getByText("Help"))
  await waitFor(() => expect(commands).toHaveLength(1))
  expect(toastText()).toBeNull()
  await act(() => reloadCurrentUser(registry))
  fireEvent.click(screen.getByText("Help"))
  cleanup()

  const settings = {
    app_id: "workspace",
    user_id: MARA.id,
    user_hash: "hash",
    name: "mara",
    hide_default_launcher: true,
  }
  expect(commands).toEqual([["boot", expect.objectContaining(settings)], ["showSpace", "home"], ["shutdown"]])
  expect(events).toEqual([["customer_support.widget.opened"]])
})

test("a sign-out closes the messenger before the browser leaves, and a failed sign-out opens it again", async () => {
  const commands: Array<unknown> = []
  setOnWindow("Intercom", (name: unknown) => commands.push(name))
  const { controls, tokenOf } = await connectToLocalBackend()
  const body = { appId: "workspace", identityHash: "hash" }
  controls.addFault({ path: "/api/v1/customer-support/config", refuse: { status: 200, body } })
  const leaving = Promise.withResolvers<never>()
  signInWith(tokenOf(MARA.id), { logout: () => Effect.promise(() => leaving.promise) })
  const { registry } = await renderPage(<Help />)
  await waitFor(() => expect(commands).toEqual(["boot"]))

  registry.mount(logoutAtom)
  act(() => registry.set(logoutAtom, undefined))
  await waitFor(() => expect(commands).toEqual(["boot", "shutdown"]))
  leaving.reject(new Error("The identity service is out of reach"))
  await waitFor(() => expect(commands).toEqual(["boot", "shutdown", "boot"]))
})

test("the messenger doesn't boot on a page with a private URL, because it reports that URL", async () => {
  const commands: Array<unknown> = []
  setOnWindow("Intercom", (name: unknown) => commands.push(name))
  const { controls } = await connectToLocalBackend()
  const body = { appId: "workspace", identityHash: "hash" }
  const answer = controls.hold({ path: "/api/v1/customer-support/config", refuse: { status: 200, body } })
  const { goTo, registry } = await renderPage(<Help />, { at: "/home" })
  await goTo("/artifacts?search=jonas%40ostrel.example")
  answer()
  await waitFor(() => expect(registry.get(messengerSettingsAtom)).not.toBeNull())
  await goTo("/auth/google/callback?code=secret")
  expect(commands).toEqual([])
  await goTo("/home")
  expect(commands).toEqual(["boot"])
})

test("where the messenger's script can't load, help names the address of support", async () => {
  const { controls } = await connectToLocalBackend()
  const body = { appId: "workspace", identityHash: "hash" }
  controls.addFault({ path: "/api/v1/customer-support/config", refuse: { status: 200, body } })
  const append = vi.spyOn(document.head, "append").mockReturnValue()
  onTestFinished(() => append.mockRestore())
  await renderPage(<Help />)
  await waitFor(() => expect(append).toHaveBeenCalled())
  fireEvent.error(append.mock.calls[0]![0] as HTMLScriptElement)
  fireEvent.click(screen.getByText("Help"))
  expect(await screen.findByText("Write to support@orvo.test.")).toBeDefined()
})
