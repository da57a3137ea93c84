// @vitest-environment happy-dom
import { fireEvent, screen, waitFor } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook, renderPage } from "#testing/render-app.tsx"
import { stopClock } from "#testing/time.ts"
import { READ_RETRY } from "#web/api/hooks/use-query.ts"
import { useLibraryEntries } from "../browse/use-library-entries.ts"
import { usePinnedEntries } from "../entries/use-pinned-entries.ts"
import { chooseFromMenu, press } from "../menus.fixture.ts"
import { ThreadArtifactsList, type ThreadArtifactsListProps } from "./thread-artifacts-list.tsx"
import { useThreadArtifacts, useWorkspaceArtifacts } from "./use-artifact-lists.ts"
import { WorkspaceArtifactsList } from "./workspace-artifacts-list.tsx"

const item = (label: string, day: number) =>
  ({
    id: label,
    kind: "document",
    label,
    sourceType: "thread",
    sourceId: null,
    threadId: "t",
    workspaceId: null,
    status: "ready",
    createdAt: `2026-03-0${day}T09:00:00.000Z`,
  }) as const

const ignore = () => {}
const threadList = (props: Partial<ThreadArtifactsListProps> = {}) => (
  <ThreadArtifactsList
    threadId="t"
    artifacts={[item("Call Notes", 1), item("Plan", 2)]}
    leadingRows={[{ key: "m", label: "Meeting notes", node: "Meeting notes" }]}
    onSelect={ignore}
    onRename={ignore}
    onDelete={ignore}
    {...props}
  />
)
const rows = () => screen.getAllByRole("listitem").map((row) => row.textContent.replace(/\d+\w+ ago|just now/, ""))
const ALL_ROWS = ["Meeting notes", "Plan", "Call Notes"]

test.for([{ threadId: "another" }, { open: false }])("a search narrows all rows, and ends with %j", async (change) => {
  const { rerender } = await renderPage(threadList())
  fireEvent.change(screen.getByRole("searchbox"), { target: { value: " NOTES " } })
  expect(rows()).toEqual(["Meeting notes", "Call Notes"])
  rerender(threadList(change))
  expect(rows()).toEqual(ALL_ROWS)
})

test("a search text owned by the screen survives a change of thread, and is cleared when no artifact is left", async () => {
  const filter = { value: "plan", onChange: vi.fn<(text: string) => void>() }
  const { rerender } = await renderPage(threadList({ filter }))
  rerender(threadList({ filter, threadId: "another" }))
  expect([rows(), filter.onChange.mock.calls]).toEqual([["Plan"], []])
  rerender(threadList({ filter, artifacts: [] }))
  expect([rows(), filter.onChange.mock.calls]).toEqual([["Meeting notes"], [[""]]])
  expect(screen.queryByRole("searchbox")).toBeNull()
})

test("a workspace's row is tracked when it opens, and its menu doesn't open it but returns the focus to it", async () => {
  const events = recordAnalytics()
  const onDelete = vi.fn<(id: string) => void>()
  const artifacts = [{ ...item("Plan", 2), originThreadId: "t", originThreadTitle: "Pilot" }]
  await renderPage(
    <WorkspaceArtifactsList artifacts={artifacts} onOpen={ignore} onRename={ignore} onDelete={onDelete} />,
  )
  await press(/Pilot/)
  await chooseFromMenu("Options for Plan", "Delete")
  await screen.findByText("This removes it from its thread and this workspace.")
  await press("Delete")
  expect(onDelete.mock.calls).toEqual([["Plan"]])
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("button", { name: /Pilot/ })))
  expect(events).toEqual([["artifact.workspace.opened", { artifactId: "Plan", originThreadId: "t" }]])
})

test("a thread's full list and a workspace's list follow changes; the short list doesn't", async () => {
  const backend = await connectToLocalBackend()
  const { library, threads, workspaces } = backend.world
  const workspaceId = workspaces.add({ ownerId: MARA.id, name: "Deals" }).id
  const threadId = threads.add({ ownerId: MARA.id, title: "Deal", workspaceId }).id
  const useCounts = () => [
    useThreadArtifacts(threadId).data?.items.length,
    useThreadArtifacts(threadId, undefined, true).data?.items.length,
    useWorkspaceArtifacts(workspaceId).data?.length,
  ]
  const { result } = await renderAppHook(useCounts, { backend })
  await waitFor(() => expect(result.current).toEqual([0, 0, 0]))
  library.addArtifact({ ownerId: MARA.id, threadId, name: "Notes", text: "" })
  await waitFor(() => expect(result.current).toEqual([0, 1, 1]))
})

test.each([
  ["the library", "/api/v1/artifact-library/entries", () => useLibraryEntries({ tab: "yours" }).entries],
  ["the pinned entries", "/api/v1/artifact-library/pins", () => usePinnedEntries().pins],
  ["a workspace's artifacts", /artifacts\/workspace/, (id: string) => useWorkspaceArtifacts(id).data ?? []],
])("a failed first read of %s is repeated, because no button offers that", async (_, path, useList) => {
  const backend = await connectToLocalBackend()
  const { library, workspaces } = backend.world
  const { id } = workspaces.add({ ownerId: MARA.id, name: "Deals" })
  const plan = library.addArtifact({ ownerId: MARA.id, name: "Plan", text: "" })
  library.promote(plan, id)
  library.setPinned(plan, MARA.id, true)
  backend.controls.addFault({ path, refuse: { status: 503 } })
  const advance = stopClock()
  const { result } = await renderAppHook(() => useList(id), { backend })
  while (result.current.length === 0) await advance(READ_RETRY.firstMs)
  expect(backend.controls.requestsTo(path)).toHaveLength(2)
})
