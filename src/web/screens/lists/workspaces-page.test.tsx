// @vitest-environment happy-dom
import { act, fireEvent, screen, waitFor, within } from "@testing-library/react"
import { expect, test } from "vitest"
import { IDRIS } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { toRead } from "#web/api/hooks/read.ts"
import { workspacesListQuery } from "#web/threads/workspaces/workspaces-list.ts"
import { WorkspacesPage } from "./workspaces-page.tsx"

const PATH = "/api/v1/workspaces"

test("a blank name is refused, and a failed creation shows inline and as a toast and keeps the name", async () => {
  const { controls } = await renderApp(<WorkspacesPage page={1} />, { userId: IDRIS.id })
  fireEvent.click(await screen.findByRole("button", { name: "Create your first workspace" }))
  expect(screen.getByText("0 workspaces")).toBeDefined()
  const dialog = within(screen.getByRole("dialog"))
  const name = dialog.getByLabelText("Name")
  fireEvent.keyDown(name, { key: "Enter" })
  expect(dialog.getByRole("alert").textContent).toBe("Name is required")

  controls.addFault({ method: "POST", path: PATH, drop: true })
  fireEvent.change(name, { target: { value: " Ostrel " } })
  const create = dialog.getByRole("button", { name: "Create" })
  create.focus()
  fireEvent.click(create)
  expect((await dialog.findByRole("alert")).textContent).toBe("Failed to create workspace")
  await waitFor(() => expect(screen.getAllByText("Failed to create workspace")).toHaveLength(2))
  expect(name).toHaveProperty("value", " Ostrel ")
  expect(document.activeElement).toBe(name)
  const creation = controls.requestsTo(PATH).find(({ method }) => method === "POST")!
  expect(JSON.parse(creation.body)).toEqual({ name: "Ostrel", source: "manual" })
})

test.each([
  ["at once", 0],
  ["with the next click", 9],
])("a workspace whose answer was lost isn't created twice: it is found %s", async (_, failedReads) => {
  const { address, controls, registry, world } = await renderApp(<WorkspacesPage page={1} />)
  fireEvent.click(await screen.findByRole("button", { name: "New workspace" }))
  fireEvent.change(screen.getByRole("textbox", { name: "Name" }), { target: { value: "Nordics" } })
  await until(() => toRead(registry.get(workspacesListQuery)).data)
  controls.addFault({ method: "POST", path: PATH, drop: "answer" })
  if (failedReads) controls.addFault({ method: "GET", path: PATH, refuse: { status: 503 }, times: failedReads })
  const create = screen.getByRole("button", { name: "Create" })
  fireEvent.click(create)
  if (failedReads) {
    await screen.findByRole("alert")
    controls.clearFaults()
    fireEvent.click(create)
  }
  const created = () => world.workspaces.all.filter(({ name }) => name === "Nordics")
  await until(() => address() === `/workspaces/${created()[0]?.id}`)
  expect(created()).toHaveLength(1)
})

test("the delete dialog stays open, with its buttons disabled, until a failed request has settled", async () => {
  const { controls } = await renderApp(<WorkspacesPage page={1} />)
  controls.addFault({ method: "DELETE", path: /workspaces/, drop: true, times: 2 })
  fireEvent.keyDown((await screen.findAllByRole("button", { name: /^Workspace options/ }))[0]!, { key: "Enter" })
  fireEvent.click(await screen.findByRole("menuitem", { name: "Delete" }))
  const confirm = await screen.findByRole("button", { name: "Delete workspace" })
  fireEvent.click(confirm)
  fireEvent.keyDown(confirm, { key: "Escape" })
  expect(screen.getByRole("button", { name: "Cancel" })).toHaveProperty("disabled", true)
  await screen.findByText("Delete failed")
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull())
  expect(screen.getByText("2 workspaces")).toBeDefined()
})

test("a failed read replaces the count and the cards, until a retry brings them", async () => {
  const backend = await connectToLocalBackend()
  backend.controls.addFault({ path: PATH, drop: true })
  await renderApp(<WorkspacesPage page={1} />, { backend })
  await screen.findByText("Unable to load workspaces")
  expect(screen.queryByText(/\d workspaces|No workspaces/)).toBeNull()

  backend.controls.clearFaults()
  fireEvent.click(screen.getByRole("button", { name: "Try again" }))
  await screen.findByText("2 workspaces")
})

test("a workspace that is created slowly doesn't take a user away who has left the page", async () => {
  const { address, controls, goTo, world } = await renderApp(null, {
    at: "/workspaces",
    routes: { "/workspaces": <WorkspacesPage page={1} />, "/home": null },
  })
  fireEvent.click(await screen.findByRole("button", { name: "New workspace" }))
  fireEvent.change(screen.getByRole("textbox", { name: "Name" }), { target: { value: "Nordics" } })
  const answer = controls.hold({ method: "POST", path: PATH })
  fireEvent.click(screen.getByRole("button", { name: "Create" }))
  await screen.findByRole("button", { name: "Creating..." })
  await goTo("/home")
  answer()
  await until(() => world.workspaces.all.some(({ name }) => name === "Nordics"))
  await act(() => new Promise((resolve) => setTimeout(resolve, 100))) // Nothing shows that the answer has arrived.
  expect(address()).toBe("/home")
})
