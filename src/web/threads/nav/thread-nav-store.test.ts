import { setImmediate as settled } from "node:timers/promises"
import { Effect } from "effect"
import { Atom, AtomRegistry } from "effect/reactivity"
import { expect, onTestFinished, test } from "vitest"
import type { ThreadNav } from "#web/api/threads/thread-nav.ts"
import { threadEventLog, type ThreadLogEvent, withEvent } from "../events/thread-event-log.ts"
import { makeThreadNavStore } from "./thread-nav-store.ts"
import { activity, at, CURSOR, navPage, recent } from "./thread-nav.fixture.ts"

/** An endpoint whose requests wait until the test answers the latest. */
const makeEndpoint = () => {
  const requests: Array<PromiseWithResolvers<ThreadNav>> = []
  return {
    count: () => requests.length,
    send: () => requests[requests.push(Promise.withResolvers()) - 1]!.promise,
    answer: (page: ThreadNav, index = -1) => settled(requests.at(index)!.resolve(page)),
    fail: () => settled(requests.at(-1)!.reject(new Error("down"))),
  }
}

const FIRST = navPage([recent("a", 30)], CURSOR)

const loadedStore = async (page = FIRST) => {
  const registry = AtomRegistry.make()
  onTestFinished(() => registry.dispose())
  const first = makeEndpoint()
  const more = makeEndpoint()
  const firstPage = Atom.make(Effect.tryPromise(first.send))
  const store = makeThreadNavStore({ registry, firstPage, fetchPage: more.send })
  store.connect()
  await first.answer(page)
  return {
    first,
    more,
    store,
    refreshFromOutside: () => registry.refresh(firstPage),
    append: (event: ThreadLogEvent) => registry.update(threadEventLog, (log) => withEvent(log, event)),
    titles: () => store.getState().model?.recents.map(({ title }) => title),
  }
}

test("an event that arrives while the list is being read survives the older answer", async () => {
  const { append, first, store } = await loadedStore()
  append({ type: "pins_changed" })
  append(activity("a", 50))
  await first.answer(FIRST)
  expect(store.getState().model?.recents[0]).toMatchObject({ unread: true, lastMessageAt: 50 })
  expect(first.count()).toBe(2)
})

test("a title that may be older than the answer is checked with the backend, once", async () => {
  const { append, first, refreshFromOutside, titles } = await loadedStore()
  append({ type: "thread_titled", threadId: "a", title: "generated" })
  expect([titles(), first.count()]).toEqual([["generated"], 1])

  const renamed = navPage([{ ...recent("a", 30), title: "renamed" }])
  refreshFromOutside()
  await first.answer(renamed)
  await first.answer(renamed)
  expect([titles(), first.count()]).toEqual([["renamed"], 3])
})

test("a log that has overflowed asks once, and replays from the new answer on", async () => {
  const { append, first } = await loadedStore()
  for (let time = 0; time < 250; time++) append(activity("a", time))
  expect(first.count()).toBe(2)
  await first.answer(FIRST)
  append(activity("a", 300))
  expect(first.count()).toBe(2)
})

test("a missing thread is asked for once, and once more after a failure", async () => {
  const { append, first, store, titles } = await loadedStore()
  append(activity("x", 50))
  append(activity("x", 51))
  expect(first.count()).toBe(2)

  await first.fail()
  expect([store.getState().hasFailed, titles()]).toEqual([true, ["a"]])
  append(activity("x", 52))
  expect(first.count()).toBe(3)
  await first.fail()
  append(activity("x", 53))
  expect(first.count()).toBe(3)

  store.refresh()
  await first.answer(navPage([recent("x", 53, true)]))
  expect([store.getState().hasFailed, titles()]).toEqual([false, ["x"]])
})

test("a missing thread that a later event brings in isn't asked for with every replay", async () => {
  const { append, first } = await loadedStore()
  append(activity("x", 50))
  append({ type: "thread_started", threadId: "x", title: "x", startedAt: at(40), workspaceId: null })
  append(activity("a", 60))
  expect(first.count()).toBe(2)
})

test("more pages load one at a time, can be tried again, and are read anew after each answer", async () => {
  const { first, more, store, titles } = await loadedStore()
  store.loadMore()
  store.loadMore()
  await more.fail()
  expect([more.count(), store.getState().loadMoreError]).toEqual([1, "Failed to load more threads"])

  store.loadMore()
  await more.answer(navPage([recent("a", 30), recent("b", 20)], CURSOR))
  expect([titles(), store.getState().loadMoreError]).toEqual([["a", "b"], null])

  store.loadMore()
  store.refresh()
  await first.answer(FIRST)
  await more.answer(navPage([recent("late", 5)]), -2)
  expect(titles()).toEqual(["a", "b"])
  await more.answer(navPage([recent("c", 20)]))
  expect(titles()).toEqual(["a", "c"])
})

test("a cursor that doesn't decode loads nothing", async () => {
  const { more, store } = await loadedStore(navPage([recent("a", 30)], "nonsense"))
  store.loadMore()
  expect(more.count()).toBe(0)
})
