// @vitest-environment happy-dom
import { fireEvent, screen, waitFor } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { ContentRecordId } from "#contract/common/identifiers.ts"
import { type Holder, threadHolder, workspaceHolder } from "#local/backend/context/item-store.ts"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { toastText } from "#testing/toasts.ts"
import { renderApp } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { chooseFromMenu, openMenu, press } from "../menus.fixture.ts"
import { useThreadContextDocuments } from "./use-thread-context-documents.tsx"
import { useWorkspaceContextDocuments } from "./use-workspace-context-documents.tsx"

const rail = ({ detail, sectionContent }: ReturnType<typeof useThreadContextDocuments>) =>
  detail ?? (
    <>
      {sectionContent.addSlot}
      {sectionContent.content}
    </>
  )
const ThreadRail = ({ id, workspaceId }: Pick<Holder, "id" | "workspaceId">) =>
  rail(useThreadContextDocuments(id, workspaceId))
const WorkspaceRail = ({ id }: Pick<Holder, "id">) => rail(useWorkspaceContextDocuments(id))

const setUp = async () => {
  const backend = await connectToLocalBackend()
  const { context, threads, workspaces } = backend.world
  const workspace = workspaceHolder(workspaces.add({ ownerId: MARA.id, name: "Lisbon" }))
  const thread = threads.add({ ownerId: MARA.id, title: "Dock", workspaceId: workspace.id })
  const hold = (holder: Holder, filename: string, text = "Closes at six") => {
    const { id } = context.uploads.add({ ownerId: MARA.id, filename, mimeType: "text/markdown", text })
    context.items.add(holder, { id, origin: { kind: "uploaded" }, filename, fileType: "text/markdown" })
  }
  return {
    ...backend,
    workspace,
    thread,
    hold,
    showWorkspace: () => renderApp(<WorkspaceRail id={workspace.id} />, { backend }),
    showThread: () => renderApp(<ThreadRail id={thread.id} workspaceId={thread.workspaceId} />, { backend }),
  }
}

const rows = () => Array.from(document.querySelectorAll("ul > li"), ({ textContent }) => textContent)
const textFile = (name: string, text = "Text", type = "text/plain") => new File([text], name, { type })
const chooseFiles = (...files: Array<File>) =>
  fireEvent.change(document.querySelector("[type=file]")!, { target: { files } })

const openPicker = async () => {
  fireEvent.keyDown(await screen.findByRole("button", { name: "Add context" }), { key: "Enter" })
  fireEvent.click(await screen.findByRole("menuitem", { name: "Google Drive" }))
  return screen.findByRole("textbox", { name: "Search Google Drive" })
}

test("of three files the second fails; the others are added under clean names, and the list is refetched once", async () => {
  const { controls, showThread, thread } = await setUp()
  thread.workspaceId = null
  await showThread()
  await screen.findByText("No context yet. Add files or connector documents to ground this thread.")
  chooseFiles(textFile("one.txt"), textFile("two.MD", "Text", ""), textFile("\u0001\u0002"))
  await waitFor(() => expect(rows()).toEqual(["one.txt", "untitled"]))
  await screen.findByText('Couldn\'t add "two.MD"')
  screen.getByText("Invalid file type.")
  expect(controls.requestsTo(/context\/thread/).map(({ method }) => method)).toEqual(["GET", "POST", "POST", "GET"])
  // Without a workspace there is nowhere to move it to.
  screen.getByRole("button", { name: "Remove one.txt" })
  expect(screen.queryByRole("button", { name: "Context item actions" })).toBeNull()
})

test("documents whose answers were lost are added without a failure", async () => {
  const { controls, showWorkspace } = await setUp()
  await showWorkspace()
  const loseAnswer = () => controls.addFault({ method: "POST", path: /context\/workspace/, drop: "answer" })
  loseAnswer()
  chooseFiles(textFile("one.txt"))
  await waitFor(() => expect(rows()).toEqual(["one.txt"]))
  await openPicker()
  loseAnswer()
  fireEvent.click(await screen.findByRole("menuitem", { name: /^Pilot checklist/ }))
  await waitFor(() => expect(rows()).toHaveLength(2))
  expect(toastText()).toBeNull()
})

test("of several refused files each is named with its reason", async () => {
  const { showWorkspace } = await setUp()
  await showWorkspace()
  chooseFiles(textFile("a.txt", ""), textFile("b.png", "x", "image/png"))
  await screen.findByText("Couldn't add 2 files")
  expect(toastText()).toMatch(/"a.txt": File is empty.*"b.png": Only /)
})

test.for([
  { file: textFile("a.txt", ""), text: /^File is empty/, uploads: 0 },
  {
    file: textFile("a.png", "x", "image/png"),
    text: /^Only Plain Text, .*, PDF Document files are supported\.$/,
    uploads: 0,
  },
  { file: textFile("a.txt"), failing: /upload$/, text: "Upload failed. Please try again.", uploads: 1 },
  { file: textFile("a.txt"), failing: /context\/workspace/, text: 'Couldn\'t add "a.txt" to context', uploads: 1 },
])("a file is refused with $text", async ({ failing, file, text, uploads }) => {
  const { controls, showWorkspace } = await setUp()
  if (failing) controls.addFault({ method: "POST", path: failing, refuse: { status: 503 }, times: 2 })
  await showWorkspace()
  chooseFiles(file)
  await screen.findByText(text)
  expect([controls.requestsTo(/upload$/).length, rows()]).toEqual([uploads, []])
})

test("a thread's document moves to the workspace, and the list follows the thread out of it", async () => {
  const { hold, showThread, thread, workspace } = await setUp()
  hold(workspace, "shared.md")
  hold(threadHolder(thread), "own.md")
  const { rerender } = await showThread()
  await waitFor(() => expect(rows()).toEqual(["own.md", "shared.mdWorkspace"]))
  await chooseFromMenu("Context item actions", "Add to workspace")
  await screen.findByText(/apply to all threads in Lisbon\./)
  await press("Add to workspace")
  await waitFor(() => expect(rows()).toEqual(["shared.mdWorkspace", "own.mdWorkspace"]))

  thread.workspaceId = null
  rerender(<ThreadRail id={thread.id} workspaceId={null} />)
  await screen.findByText(/^No context yet/)
})

test("a failed list can be retried; a removal counts the threads anew, and its failure keeps the document", async () => {
  const { controls, hold, showWorkspace, workspace, world } = await setUp()
  hold(workspace, "a.md")
  controls.addFault({ path: /context\/workspace\/[^/]+$/, refuse: { status: 503 } })
  await showWorkspace()
  await press("Retry loading context")
  await screen.findByText("a.md")

  world.threads.add({ ownerId: MARA.id, title: "Another", workspaceId: workspace.id })
  controls.addFault({ method: "DELETE", path: /context/, refuse: { status: 503 }, times: 2 })
  await press("Remove a.md")
  await screen.findByText("Removes this context from all 2 threads in this workspace.")
  await press("Remove")
  await screen.findByText('Couldn\'t remove "a.md" from workspace context')
  await press("Remove a.md")
  await press("Remove")
  await waitFor(() => expect(rows()).toEqual([]))
})

test("a preview shows the text, and closes when another window removes its document", async () => {
  const { hold, showWorkspace, workspace, world } = await setUp()
  hold(workspace, "a.md", "Closes at **six**")
  await showWorkspace()
  await press("Open a.md")
  expect((await screen.findByText("six")).closest("section")?.getAttribute("aria-label")).toBe("Document content")
  world.context.items.remove(workspace, world.context.items.all.at(-1)!)
  await screen.findByText(/^No context yet/)
})

test.for([
  ["", "No preview available."],
  [`${"**Long** line\n".repeat(20_000)}${"😀".repeat(50_000)}`, null],
] as const)("the preview of an empty or a very long text (%#)", async ([text, note]) => {
  const { hold, showWorkspace, workspace } = await setUp()
  hold(workspace, "a.md", text)
  await showWorkspace()
  await press("Open a.md")
  const region = await screen.findByRole("region", { name: "Document content" })
  await until(() => region.textContent === (note ?? text))
  expect(screen.queryAllByLabelText("Copy")).toHaveLength(note ? 0 : 1)
})

test("a connector's document opens in its own app, unless its link is unsafe", async () => {
  const open = vi.spyOn(window, "open").mockReturnValue(null)
  onTestFinished(() => open.mockRestore())
  const { showWorkspace, workspace, world } = await setUp()
  for (const [filename, sourceUrl] of [
    ["Safe", "https://docs.google.com/a"],
    ["Odd", "javascript:alert(1)"],
  ] as const) {
    const origin = { kind: "connector", provider: "drive", externalId: filename, sourceUrl } as const
    world.context.items.add(workspace, {
      id: ContentRecordId.make(crypto.randomUUID()),
      origin,
      filename,
      fileType: "text/plain",
    })
  }
  await showWorkspace()
  await press("Open Safe")
  await press("Open Odd")
  await screen.findByText("The link looks unsafe.")
  expect(open.mock.calls).toEqual([["https://docs.google.com/a", "_blank", "noopener,noreferrer"]])
})

test("the picker retries in place, searches after a pause, and adds the chosen document", async () => {
  const { controls, showWorkspace } = await setUp()
  controls.addFault({
    path: /connector-documents/,
    refuse: { status: 502, body: { _tag: "ConnectorListingUnavailable" } },
  })
  await showWorkspace()
  const field = await openPicker()
  fireEvent.click(await screen.findByRole("menuitem", { name: "Try again" }))
  const item = await screen.findByRole("menuitem", { name: /^Pilot checklist/ })
  // Screen readers expose nothing but the items of a menu, so the field must stand outside it.
  expect([field.closest("[role=menu]"), item.closest("[role=menu]")?.getAttribute("aria-label")]).toEqual([
    null,
    "Documents",
  ])

  const advance = stopClock()
  for (const value of ["pri", "price"]) fireEvent.change(field, { target: { value } })
  await advance(300)
  vi.useRealTimers()
  fireEvent.click(await screen.findByRole("menuitem", { name: /^Halvorn price list\s?2d ago$/ }))
  await screen.findByRole("img", { name: "From Google Drive" })
  const searches = controls
    .requestsTo(/connector-documents/)
    .map(({ query }) => new URLSearchParams(query).get("search"))
  expect([searches, rows()]).toEqual([["", "", "price"], ["Halvorn price list"]])
})

test("a connector whose access was revoked leads to the settings, and is no longer offered", async () => {
  const { showWorkspace, world } = await setUp()
  world.connectors.connectionOf(MARA, "drive")!.health = "revoked"
  const { address } = await showWorkspace()
  await openPicker()
  fireEvent.click(await screen.findByRole("menuitem", { name: "Reconnect Google Drive" }))
  await waitFor(() => expect(address()).toBe("/settings?tab=connectors"))
  await openMenu("Add context")
  await waitFor(() => expect(screen.getAllByRole("menuitem")).toHaveLength(1))
})
