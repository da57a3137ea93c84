// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import type { Fault } from "#local/backend/controls.ts"
import { connectWithAllScopes } from "#local/backend/connectors/connector-seed.ts"
import { IDRIS, MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordConsole } from "#testing/page.ts"
import { renderApp } from "#testing/render-app.tsx"
import { invalidateKeys } from "#web/api/client/reactivity.ts"
import { installClipboard, installPopup } from "../oauth/popup.fixture.ts"
import { ConnectorDetail } from "./connector-detail.tsx"

const open = async (provider: string, { fault, userId = MARA.id }: { fault?: Fault; userId?: string } = {}) => {
  const popup = installPopup()
  const backend = await connectToLocalBackend({ userId })
  if (fault) backend.controls.addFault(fault)
  const app = await renderApp(<ConnectorDetail provider={provider} />, { backend })
  const sent = (path: RegExp) => app.controls.requestsTo(path).filter(({ method }) => method !== "OPTIONS")
  return { ...app, popup, sent }
}

const button = (name: string) => screen.findByRole<HTMLButtonElement>("button", { name })
const press = async (name: string) => fireEvent.click(await button(name))
const type = async (label: string | RegExp, value: string) =>
  fireEvent.change(await screen.findByLabelText(label), { target: { value } })
const choose = async (trigger: string | RegExp, role: string, name: string | RegExp) => {
  fireEvent.keyDown(await screen.findByRole("button", { name: trigger }), { key: "Enter" })
  fireEvent.click(await screen.findByRole(role, { name }))
}

test("no approval is claimed while the statuses load or after they failed to", async () => {
  const fault = { method: "GET", path: /data-sources\/status/, delayMs: 50, refuse: { status: 500 } }
  const { container, sent } = await open("linear", { fault })
  expect(container.textContent).toBe("Linear")
  await screen.findByText("Linear status could not be loaded.")
  expect(container.textContent).not.toMatch(/admin|Connect/i)
  await press("Try again")
  await button("Connect")
  expect(sent(/approval-link/)).toEqual([])
})

test("an instance is required and sent normalised, and Connect is busy until the user is back", async () => {
  const { popup, sent } = await open("glean")
  const connect = await button("Connect")
  expect(connect.disabled).toBe(true)
  fireEvent.change(screen.getByRole("textbox"), { target: { value: " Halvorn-BE " } })
  await press("Connect")
  await expect.poll(() => popup.location.href).toContain("https://")
  expect(JSON.parse(sent(/initiate/)[0]!.body)).toMatchObject({ instance: "halvorn-be" })
  expect(connect.textContent).toBe("Connecting…")
  fireEvent.focus(window)
  expect(connect.textContent).toBe("Connect")

  fireEvent.change(screen.getByRole("textbox"), { target: { value: "evil.test/" } })
  await press("Connect")
  await screen.findByText("Unable to start the connection. Please try again.")
  expect(connect.disabled).toBe(false)
})

test("a grant made elsewhere is announced and its tools are read; the first read is not announced", async () => {
  const { container, sent, world } = await open("drive")
  await button("Enable editing")
  await button("Blocked create_file")
  const liveRegion = container.querySelector("[aria-live]")!
  expect(liveRegion.textContent).toBe("")
  connectWithAllScopes(world.connectors, MARA, "drive")
  invalidateKeys(["data-source-connections"])
  await expect.poll(() => liveRegion.textContent).toBe("Editing enabled for Google Drive.")
  await expect.poll(() => [sent(/tools$/).length, sent(/effective$/).length]).toEqual([2, 2])
})

test("a disconnection that failed can be tried again", async () => {
  const { controls, world } = await open("hubspot")
  controls.addFault({ method: "DELETE", path: /data-sources\/hubspot$/, refuse: { status: 500 } })
  await press("Disconnect")
  await screen.findByText("Unable to disconnect. Please try again.")
  await press("Disconnect")
  await button("Connect")
  expect(world.connectors.connectionOf(MARA, "hubspot")).toBeUndefined()
})

test("a policy is sent only when it changes or was narrowed, and a failure leaves the old one", async () => {
  const { controls, sent, world } = await open("hubspot")
  const effective = (name: string) => screen.queryByTestId(`ds-tool-effective-${name}`)?.textContent
  const level = () => screen.getByTestId("ds-section-level-write_and_delete").textContent
  await press("Always allow search_records")
  await expect.poll(() => effective("create_note")).toBe("Needs approval")
  expect([level(), screen.getByTestId("ds-left-out-tools").textContent]).toEqual([
    "Custom",
    expect.stringMatching(/^1 tool /),
  ])

  await press("Always allow create_note")
  expect((await button("All Read-only permission: Always allow")).getAttribute("aria-disabled")).toBe("true")
  await expect.poll(() => effective("create_note")).toBe("Always allow")
  expect(sent(/policy$/)).toHaveLength(1)

  controls.addFault({ method: "PUT", path: /policy$/, refuse: { status: 500 } })
  await press("Blocked update_record")
  await screen.findByText("Unable to update this tool's permission. Please try again.")
  expect((await button("Needs approval update_record")).getAttribute("aria-pressed")).toBe("true")

  await choose("All Write and delete permission: Custom", "menuitem", "Blocked")
  await expect.poll(level).toBe("Blocked")
  expect(screen.queryByRole("alert")).toBeNull()

  world.connectors.connectionOf(MARA, "hubspot")!.needsReauth = true
  await press("Always allow update_record")
  await screen.findByText("This connection needs to be reconnected before its tools can be used.")
})

test("a request to an admin is recorded even if the clipboard refuses, and a console setup needs no link", async () => {
  installClipboard(false)
  recordConsole("warn")
  const { sent } = await open("gong")
  await screen.findByText("Admin setup needed")
  expect(screen.queryByRole("button", { name: "Connect" })).toBeNull()
  await press("Copy message")
  await screen.findByText(/^Access requested · /)
  await button("Connect")
  await screen.findByText(/^Couldn't copy automatically/)
  expect(sent(/approval-link/)).toEqual([])
})

test("an approval link that isn't https is never offered, and can be fetched again", async () => {
  const refuse = { status: 200, body: { approvalLink: "javascript:alert(1)" } }
  await open("teams", { fault: { method: "GET", path: /approval-link/, refuse } })
  await screen.findByText("Unable to load the approval link. Please try again.")
  expect(screen.queryByRole("button", { name: "Copy message" })).toBeNull()
  await press("Back")
  await press("I'm an admin")
  await press("Retry")
  const link = await screen.findByRole<HTMLAnchorElement>("link", { name: "Open Microsoft Teams admin settings" })
  expect([link.protocol, link.rel]).toEqual(["https:", "noopener noreferrer"])
})

test("refused keys stay in the form, saved ones leave it, and replacing asks first", async () => {
  const events = recordAnalytics()
  await open("highspot", { userId: IDRIS.id })
  await type("Key", "key ")
  await type("Secret", "secret")
  await press("Save")
  await screen.findByText(/^Enter the Key and Secret exactly/)
  await type("Key", "key")
  await press("Save")
  await press("Replace")
  await press("Replace credential")
  expect((await screen.findByLabelText<HTMLInputElement>("Secret")).value).toBe("")
  expect(events.filter(([name]) => name.endsWith("setup_viewed"))).toEqual([
    ["datasource.organization_credential.setup_viewed", { provider: "highspot", source: "missing" }],
  ])
})

test("a member sees how keys are set up, but gets no form and can't connect", async () => {
  await open("highspot")
  await screen.findByText("Redirect URL:")
  expect([screen.queryByLabelText("Secret"), (await button("Connect")).disabled]).toEqual([null, true])
})
