import { type Effect, Schema } from "effect"
import { expect, test } from "vitest"
import { ThreadReadStateJson } from "#web/api/threads/thread-nav.ts"
import { connectWeb, listen, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA, SUNNIVA } from "../world.ts"

test("each write to a thread is visible in the next read, and published only to its owner", async () => {
  const { api, clientOf, world } = await connectWeb()
  const heard = await listen(api.threads.subscribeUserThreadEvents({}))
  const heardByOther = await listen(clientOf(IDRIS.id).threads.subscribeUserThreadEvents({}))
  const workspaceId = world.workspaces.all[0]!.id

  world.assistant.switches.planNextTurn({ stallAt: "start" })
  const { id } = await run(api.threads.createThread({ payload: { content: "Who signs?\nAnd when?" } }))
  const params = { id }
  await run(api.threads.updateThread({ params, payload: { title: "Signing" } }))
  await run(api.threads.moveThread({ params, payload: { workspaceId } }))
  await run(api.threadNav.pinThread({ params }))
  const { pinned } = await run(api.threadNav.getThreadNav({ query: {} }))
  expect(pinned[0]).toMatchObject({ id, title: "Signing", workspaceId })
  await run(api.threads.deleteThread({ params }))
  expect(await refusalOf(api.threads.getThread({ params }))).toBe("ThreadNotFound")

  expect(await heard(6)).toMatchObject(
    [
      { type: "thread_list_changed", workspaceListChanged: false, created: { threadId: id, title: "Who signs?" } },
      { type: "thread_activity", threadId: id, fromOrvo: false },
      { type: "thread_list_changed", workspaceListChanged: false },
      { type: "thread_list_changed", workspaceListChanged: true },
      { type: "pins_changed" },
      { type: "thread_list_changed", workspaceListChanged: true },
    ].map((data) => ({ data })),
  )
  world.threads.add({ ownerId: IDRIS.id, title: "His own" })
  expect(await heardByOther(1)).toMatchObject([{ data: { created: { title: "His own" } } }])
})

test("other users' threads and workspaces are neither listed nor found", async () => {
  const { clientOf, world } = await connectWeb()
  const { threadNav, threads, workspaces } = clientOf(SUNNIVA.id)
  const params = { id: world.threads.all[0]!.id }
  const workspaceId = world.workspaces.all[0]!.id
  const own = { id: world.threads.add({ ownerId: SUNNIVA.id, title: "Her own" }).id }
  const refused: ReadonlyArray<readonly [Effect.Effect<unknown, { readonly _tag: string }>, string]> = [
    [threads.updateThread({ params, payload: { title: "Mine" } }), "ThreadNotFound"],
    [threads.deleteThread({ params }), "ThreadNotFound"],
    [threads.listMessages({ params, query: {} }), "ThreadNotFound"],
    [threads.subscribeThreadEvents({ params }), "ThreadNotFound"],
    [threadNav.markThreadRead({ params, payload: {} }), "ThreadNotFound"],
    [threads.createThread({ payload: { workspaceId } }), "WorkspaceNotFound"],
    [threads.moveThread({ params: own, payload: { workspaceId } }), "WorkspaceNotFound"],
    [workspaces.deleteWorkspace({ params: { id: workspaceId } }), "WorkspaceNotFound"],
  ]
  for (const [request, tag] of refused) expect(await refusalOf(request)).toBe(tag)
  await run(threadNav.unpinThread({ params }))
  expect(world.threads.all[0]!.pinnedAt).not.toBeNull()
  expect(await run(threadNav.getThreadNav({ query: {} }))).toMatchObject({ pinned: [], recents: [own] })
})

test("the navigation lists unread threads first, and skips none if the cursor's thread is deleted", async () => {
  const { api, world } = await connectWeb()
  const first = await run(api.threadNav.getThreadNav({ query: { limit: 2 } }))
  world.threads.remove(world.threads.all.find(({ id }) => id === first.recents[1]!.id)!)
  const cursor = Schema.decodeUnknownSync(ThreadReadStateJson)(first.nextCursor)
  const second = await run(api.threadNav.getThreadNav({ query: { limit: 2, cursor } }))
  expect([...first.recents, ...second.recents].map(({ title }) => title)).toEqual([
    "Prep for security call",
    "Follow-up to Tindral after the site visit",
    "Pellowby renewal terms",
    "Pricing objections this month",
  ])
  expect(second.nextCursor).toBeNull()
})

test("a thread is marked as read up to the given time, which never moves back", async () => {
  const { advance, api, world } = await connectWeb()
  const thread = world.threads.add({ ownerId: MARA.id, title: "Answers" })
  const [earlier, later] = ["One", "Two"].map((content) => {
    advance(1000)
    return world.threads.addMessage(thread, { role: "assistant", content }).createdAt
  }) as [string, string]
  const mark = (payload: { upTo?: string }) => run(api.threadNav.markThreadRead({ params: { id: thread.id }, payload }))
  expect(await mark({ upTo: earlier })).toEqual({ lastReadAt: earlier, unread: true })
  expect(await mark({})).toEqual({ lastReadAt: later, unread: false })
  expect(await mark({ upTo: earlier })).toEqual({ lastReadAt: later, unread: false })
})

test("messages are loaded backward page by page, each page with the oldest first", async () => {
  const { api, world } = await connectWeb()
  const thread = world.threads.add({ ownerId: MARA.id, title: "Counting" })
  for (const content of ["1", "2", "3"]) world.threads.addMessage(thread, { role: "user", content })
  const page = (cursor?: string) =>
    run(api.threads.listMessages({ params: { id: thread.id }, query: { direction: "backward", limit: "2", cursor } }))
  const newest = await page()
  expect(newest).toMatchObject({ items: [{ content: "2" }, { content: "3" }], hasMore: true })
  expect(await page(newest.nextCursor!)).toMatchObject({ items: [{ content: "1" }], nextCursor: null })
})

test("a meeting has one thread for each user", async () => {
  const { api, clientOf } = await connectWeb()
  const request = { payload: { calendarEventId: "event-a", title: "Intro" } }
  const { created, id } = await run(api.threads.getOrCreateMeetingThread(request))
  expect([created, await run(api.threads.getOrCreateMeetingThread(request))]).toMatchObject([
    true,
    { id, created: false },
  ])
  expect(await run(clientOf(IDRIS.id).threads.getOrCreateMeetingThread(request))).toMatchObject({ created: true })
  const query = { calendarEventId: ["event-a", "event-b"] }
  expect(await run(api.threads.resolveMeetingThreadsByAnchor({ query }))).toEqual([
    { calendarEventId: "event-a", threadId: id },
  ])
})

test("a workspace is created with a thread, which is kept when the workspace is deleted", async () => {
  const { api } = await connectWeb()
  expect(await refusalOf(api.workspaces.createWorkspace({ payload: { name: " " } }))).toBe("InvalidWorkspaceName")
  const { id, thread } = await run(api.workspaces.createWorkspace({ payload: { name: "Tindral" } }))
  const found = await run(api.workspaces.listWorkspaces({ query: { search: "tind" } }))
  expect(found).toMatchObject({ total: 1, items: [{ id, threadCount: 1 }] })
  await run(api.workspaces.deleteWorkspace({ params: { id } }))
  expect(await run(api.threads.getThread({ params: { id: thread!.id } }))).toMatchObject({ workspaceId: null })
})
