// @vitest-environment happy-dom
import { fireEvent, render, screen, waitFor } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { freshAtoms } from "#testing/atoms.tsx"
import { MoveThreadDialog } from "./move-thread-dialog.tsx"
import { moveOptions } from "./move-thread-rules.ts"

const WORKSPACES = ["acme", "beta", "core", "dale", "echo"].map((name, day) => ({
  id: name,
  name,
  lastActivityAt: `2026-01-0${day + 1}T00:00:00Z`,
}))

test.each([
  [null, "", "- echo dale core"],
  ["acme", " ", "acme - echo dale core"],
  ["not among them", "", "- echo dale core"],
  ["acme", " A ", "dale beta acme"],
])("the rows for a thread in %s and the search %j", (current, search, rows) => {
  expect(
    moveOptions(WORKSPACES, current, search)
      .map((row) => row?.name ?? "-")
      .join(" "),
  ).toBe(rows)
})

const showDialog = async () => {
  const backend = await connectToLocalBackend()
  const onMove = vi.fn<(target: string | null) => Promise<void>>(async () => {})
  const onOpenChange = vi.fn<(open: boolean) => void>()
  const currentWorkspaceId = backend.world.workspaces.all.find(({ name }) => name === "Renewals")!.id
  render(<MoveThreadDialog open threadName="Mine" {...{ currentWorkspaceId, onMove, onOpenChange }} />, {
    wrapper: freshAtoms(),
  })
  await screen.findByText("Renewals")
  return { ...backend, onMove, onOpenChange }
}

const saveButton = () => screen.getByRole<HTMLButtonElement>("button", { name: "Save changes" })
const type = (placeholder: string, value: string) =>
  fireEvent.change(screen.getByPlaceholderText(placeholder), { target: { value } })

test("only a change can be saved, and Escape leaves the new name before it leaves the dialog", async () => {
  const { onMove, onOpenChange } = await showDialog()
  expect(saveButton().disabled).toBe(true)
  type("Search Workspaces...", "Zed")
  screen.getByText('No workspaces match "Zed".')
  type("Search Workspaces...", "")

  fireEvent.click(screen.getByText("Create new Workspace"))
  type("Enter workspace name", "  ")
  expect(saveButton().disabled).toBe(true)
  fireEvent.keyDown(document.activeElement!, { key: "Escape" })
  expect(screen.getByRole<HTMLInputElement>("radio", { name: /Renewals/ }).checked).toBe(true)
  expect(onOpenChange).not.toHaveBeenCalled()

  fireEvent.click(screen.getByText("No Workspace"))
  fireEvent.click(saveButton())
  await waitFor(() => expect(onOpenChange).toHaveBeenCalledWith(false))
  expect(onMove).toHaveBeenCalledWith(null)
})

test("saving again after a failed move doesn't create the workspace twice", async () => {
  const { onMove, onOpenChange, world } = await showDialog()
  onMove.mockRejectedValueOnce(new Error("Move failed"))
  fireEvent.click(screen.getByText("Create new Workspace"))
  type("Enter workspace name", " Pilots ")
  fireEvent.click(saveButton())
  fireEvent.click(await screen.findByRole("button", { name: "Save changes" }))
  await waitFor(() => expect(onOpenChange).toHaveBeenCalledOnce())

  const created = world.workspaces.all.filter(({ name }) => name === "Pilots").map(({ id }) => id)
  expect(onMove.mock.calls).toEqual([created, created])
})
