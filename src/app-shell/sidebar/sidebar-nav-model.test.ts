// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { listPageOfPath } from "./sidebar-actions.ts"
import { mergePinnedItems, type PinnedItemRow, useSidebarNavModel } from "./sidebar-nav-model.ts"

const thread = (id: string, pinnedAt: number) =>
  ({ kind: "thread", id, pinnedAt, title: id, unread: false, active: false, workspaceId: null }) as const
const item = (kind: PinnedItemRow["kind"], id: string, pinnedAt: number) => ({ kind, id, pinnedAt, content: null })

test("pinned items are merged by time, then by id, then by list; only automations are sorted first", () => {
  const merged = mergePinnedItems([thread("a", 5), thread("b", 9)], {
    pinnedArtifacts: [item("artifact", "z", 5), item("artifact", "a", 5)],
    pinnedAutomations: [item("automation", "a", 1), item("automation", "b", 7)],
  })
  expect(merged.map(({ kind, id }) => `${kind} ${id}`)).toEqual([
    "automation b",
    "artifact z",
    "thread a",
    "thread b",
    "artifact a",
    "automation a",
  ])
})

test("a thread's workspace is known, whether the thread is pinned or not", async () => {
  const backend = await connectToLocalBackend()
  const { threads, workspaces } = backend.world
  const { id: workspaceId } = workspaces.add({ ownerId: MARA.id, name: "Ostrel Health" })
  const [pinned, recent] = ["Pilot", "Renewal"].map((title) => threads.add({ ownerId: MARA.id, title, workspaceId }))
  threads.setPinned(pinned!, true)
  const { result } = await renderAppHook(() => useSidebarNavModel({}), { backend })
  await until(() => !result.current.isLoading)
  expect([pinned, recent].map((thread) => result.current.workspaceOf(thread!.id))).toEqual([workspaceId, workspaceId])
})

test.each([
  ["/threads/", "threads"],
  ["/threads/1", null],
  ["/customize/skills/1", "customize"],
])("the path %s highlights the entry %s", (path, page) => expect(listPageOfPath(path)).toBe(page))
