// @vitest-environment happy-dom
import { useAtomValue } from "@effect/atom-react"
import { act, waitFor } from "@testing-library/react"
import { expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { useThreadNav } from "../nav/use-thread-nav.ts"
import { useThreadsList } from "../nav/use-threads-list.ts"
import { pendingArchivesAtom } from "./pending-archives.ts"
import { useRenameThread } from "./use-rename-thread.ts"
import { useThreadActions } from "./use-thread-actions.ts"
import { useThreadPin } from "./use-thread-pin.ts"

/**
 * Matches pinning and unpinning alike, so a fault that is meant for one of them must also name the
 * method.
 */
const PIN_PATH = /\/pin$/

/**
 * Returns the backend twice: spread, for `controls` and `world`, and whole, to hand to
 * `renderAppHook`. The thread belongs to MARA, and tests read `thread` again after a write to see
 * what the backend has stored.
 */
const backendWithThread = async () => {
  const backend = await connectToLocalBackend()
  return { ...backend, backend, thread: backend.world.threads.add({ ownerId: MARA.id, title: "Mine" }) }
}

test("an unpin waits for its pin, and the pin's failure doesn't take the unpin's place", async () => {
  const { backend, controls, thread, world } = await backendWithThread()
  const { result } = await renderAppHook(() => useThreadPin(thread.id), { backend })
  // The refusal has to be used up by the first pin, because the third write is a PUT as well and
  // is expected to succeed. The delays keep the writes waiting long enough to look at the state
  // between them.
  controls.addFault({ method: "PUT", path: PIN_PATH, delayMs: 100, refuse: { status: 500 } })
  controls.addFault({ method: "DELETE", path: PIN_PATH, delayMs: 100 })

  const answered: Array<string> = []
  // Three writes are started without waiting for an answer, and the wanted state must show right
  // after each. The index tells the answers apart, since the first and third ask for the same
  // thing.
  for (const [index, wanted] of [true, false, true].entries()) {
    act(() => {
      void result.current.setPinned(wanted).then(({ ok }) => answered.push(`${index} ${ok ? "done" : "failed"}`))
    })
    expect(result.current.pinned).toBe(wanted)
  }
  // Polling at 5 ms notices the failed pin while the unpin, delayed by 100 ms, is still out. The
  // state checked next is therefore the last one wanted, not a rollback to what was there before
  // the first write.
  await waitFor(() => expect(answered).toContain("0 failed"), { interval: 5 })
  expect(result.current.pinned).toBe(true)
  // The exact order shows that the writes were answered one after the other.
  await waitFor(() => expect(answered).toEqual(["0 failed", "1 done", "2 done"]))
  expect(world.threads.all.at(-1)?.pinnedAt).not.toBeNull()
})

test("a thread that is renamed twice keeps the second title, however slow the first request is", async () => {
  const { backend, controls, thread } = await backendWithThread()
  const { result } = await renderAppHook(useRenameThread, { backend })
  // Holds back the answers for this thread, so that the second rename is asked for while the first
  // is still unfinished.
  const release = controls.hold({ path: `/api/v1/threads/${thread.id}` })
  const first = result.current(thread.id, "First")
  const second = result.current(thread.id, "Second")
  // Releasing before a request has arrived would leave nothing held, and the test would no longer
  // cover a slow first request.
  await waitFor(() => expect(controls.requestsTo(`/api/v1/threads/${thread.id}`)).not.toHaveLength(0))
  release()
  expect(await act(() => Promise.all([first, second]))).toEqual([true, true])
  expect(thread.title).toBe("Second")
})

test("a pin shows until the next list, which then decides", async () => {
  const { backend, controls, thread, world } = await backendWithThread()
  const { result } = await renderAppHook(() => ({ ...useThreadPin(thread.id), nav: useThreadNav() }), { backend })
  // The first list has to be in before the delay is set, or the delay would hit that load instead
  // of the one that follows the pin.
  await waitFor(() => expect(result.current.nav.isLoading).toBe(false))
  controls.addFault({ path: "/api/v1/threads/nav", delayMs: 100 })
  // The write settles while the reloaded list is still delayed, so the pin seen on the next line
  // can't come from that list.
  await act(() => result.current.setPinned(true))
  expect(result.current.pinned).toBe(true)
  // Unpins on the backend, past the hook, so that the coming list contradicts the pin on show.
  world.threads.setPinned(thread, false)
  await waitFor(() => expect(result.current.pinned).toBe(false))
})

test("a created thread leads the recents, and only a first message brings the user's locale along", async () => {
  const { controls, result } = await renderAppHook(() => ({ ...useThreadActions(), nav: useThreadNav() }))
  // Empty content makes `creationBody` stop early, so neither the modality nor the locale may
  // reach the request: the body is just the null title and null workspace.
  await act(() => result.current.create({ content: "", modality: "voice" }))
  const { id } = await act(() => result.current.create({ content: "Hello" }))

  const [bare, withMessage] = controls.requestsTo("/api/v1/threads").map(({ body }) => JSON.parse(body) as object)
  expect(bare).toEqual({ title: null, workspaceId: null })
  expect(withMessage).toMatchObject({ content: "Hello", userLocale: navigator.language })
  await waitFor(() => expect(result.current.nav.recents[0]?.id).toBe(id))
})

test("a thread that is gone already counts as removed; any other failure shows it again", async () => {
  const { backend, controls, thread, world } = await backendWithThread()
  const { result } = await renderAppHook(() => ({ ...useThreadActions(), hidden: useAtomValue(pendingArchivesAtom) }), {
    backend,
  })
  // The refusal is meant for the first removal only; the second one has to reach the backend and
  // find no thread there.
  controls.addFault({ path: `/api/v1/threads/${thread.id}`, refuse: { status: 500 } })
  await act(() => expect(result.current.remove(thread.id)).rejects.toMatchObject({ status: 500 }))
  expect(result.current.hidden.has(thread.id)).toBe(false)

  world.threads.remove(thread)
  await act(() => result.current.remove(thread.id))
  // A confirmed removal stays in the map and keeps the thread hidden, whereas the reverted one
  // above had left it.
  expect(result.current.hidden.has(thread.id)).toBe(true)
})

test("a change to a thread counts as made when only its answer was lost", async () => {
  const { backend, controls, thread, world } = await backendWithThread()
  const workspace = world.workspaces.add({ ownerId: MARA.id, name: "Ostrel" })
  const { result } = await renderAppHook(() => ({ ...useThreadActions(), ...useThreadPin(thread.id) }), { backend })
  const { move, remove, rename, setPinned } = result.current
  // Sets a new fault for each write: the backend makes the change, but its answer is dropped. The
  // pattern has no end anchor, so it covers the thread's own path and those below it, such as the
  // one for the pin.
  const losingAnswer = (write: () => Promise<unknown>) => {
    controls.addFault({ path: new RegExp(`^/api/v1/threads/${thread.id}`), drop: "answer" })
    return act(write)
  }
  await losingAnswer(() => rename(thread.id, "Renamed"))
  await losingAnswer(() => move(thread.id, workspace.id))
  expect(await losingAnswer(() => setPinned(true))).toMatchObject({ ok: true })
  // Looks at the backend's own thread, because a result alone wouldn't show that the change was
  // made.
  expect(thread).toMatchObject({ title: "Renamed", workspaceId: workspace.id, pinnedAt: expect.any(String) })
  await losingAnswer(() => remove(thread.id))
  expect(world.threads.all).not.toContain(thread)
})

test("the paged list takes a page once, tries a failed one again, and keeps its length after a write", async () => {
  const { backend, controls, thread, world } = await backendWithThread()
  // Makes 121 threads with the one from the set-up, enough for the two full pages that are
  // expected below.
  for (let count = 0; count < 120; count++) world.threads.add({ ownerId: MARA.id, title: "More" })
  const { result } = await renderAppHook(() => ({ ...useThreadActions(), list: useThreadsList() }), { backend })
  await waitFor(() => expect(result.current.list.hasMore).toBe(true))
  const pageSize = result.current.list.threads.length

  controls.addFault({ path: "/api/v1/threads", refuse: { status: 500 } })
  result.current.list.loadMore()
  await waitFor(() => expect(result.current.list.loadMoreError).toBe("Failed to load more threads"))
  // Called twice in a row on purpose: the second call must not fetch the same page again.
  result.current.list.loadMore()
  result.current.list.loadMore()
  await waitFor(() => expect(result.current.list.threads).toHaveLength(2 * pageSize))
  expect(result.current.list.loadMoreError).toBeNull()
  // One request for the first page, one refused for the second, and a single retry despite two
  // calls.
  expect(controls.requestsTo("/api/v1/threads")).toHaveLength(3)

  await act(() => result.current.rename(thread.id, "Renamed"))
  // The rename makes the list load both of its pages again, which takes the count from 3 to 5.
  await waitFor(() => expect(controls.requestsTo("/api/v1/threads")).toHaveLength(5))
  await waitFor(() => expect(result.current.list.isLoadingMore).toBe(false))
  expect(result.current.list.threads).toHaveLength(2 * pageSize)
})
