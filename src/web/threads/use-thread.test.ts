// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test } from "vitest"
import type { Fault } from "#local/backend/controls.ts"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { recordTimeouts, stopClock, until } from "#testing/time.ts"
import { useThread } from "./use-thread.ts"

/**
 * Anchored at the end, so it matches the read of a thread but not that of its messages.
 */
const THREAD = /\/threads\/[^/]+$/
const MESSAGES = /\/messages$/
const UNAVAILABLE = { status: 503 }
/**
 * The delay doubles from 5 s and is capped at 60 s: after 40 s it would be 80 s, so it stays at 60
 * s.
 */
const DELAYS = [5000, 10_000, 20_000, 40_000, 60_000, 60_000]

/**
 * Both ends are included: from 71 to 73 gives "71", "72", "73".
 */
const numbers = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => `${from + index}`)

/** A thread whose messages say "1", "2", and so on. The backend sends 50 a page. */
const openThread = async (messageCount: number, fault?: Fault) => {
  const backend = await connectToLocalBackend()
  const { threads } = backend.world
  const thread = threads.add({ ownerId: MARA.id, title: "Pilot" })
  const say = (content: string) => threads.addMessage(thread, { role: "user", content })
  numbers(1, messageCount).forEach(say)
  if (fault) backend.controls.addFault(fault)

  const firstShown: Array<string | undefined> = []
  // Records the first message of every render, including those in between that result.current no
  // longer shows.
  const useWatchedThread = (id: string | null) => {
    const state = useThread(id)
    firstShown.push(state.messages[0]?.content)
    return state
  }
  const app = await renderAppHook(useWatchedThread, { backend, props: thread.id as string | null })
  const { result } = app
  await until(() => !result.current.isLoading)
  const loadOlder = async () => {
    act(result.current.loadOlderMessages)
    await until(() => !result.current.isLoadingOlder)
  }
  return {
    ...app,
    thread,
    say,
    loadOlder,
    firstShown,
    // A function, because result.current has to be read anew after each render.
    contents: () => result.current.messages.map(({ content }) => content),
  }
}

test("older pages go before the latest, one request at a time, and a failed one can be tried again", async () => {
  const { contents, controls, loadOlder, result } = await openThread(120)
  // With 50 a page, the latest page of 120 messages is 71 to 120.
  expect([result.current.thread?.title, contents()]).toEqual(["Pilot", numbers(71, 120)])

  // The call inside loadOlder comes while this one is under way and is ignored. That makes two
  // requests in all, the first page and one older page.
  act(result.current.loadOlderMessages)
  await loadOlder()
  expect([contents(), controls.requestsTo(MESSAGES).length]).toEqual([numbers(21, 120), 2])

  controls.addFault({ path: MESSAGES, refuse: UNAVAILABLE })
  await loadOlder()
  expect(result.current).toMatchObject({ loadOlderError: "Failed to load older messages", error: null })
  // The failure kept the cursor, so this reads the remaining 1 to 20, and no more pages follow.
  await loadOlder()
  expect(contents()).toEqual(numbers(1, 120))
  expect(result.current).toMatchObject({ loadOlderError: null, hasMoreMessages: false })
})

test.each([
  ["keeps the older pages", { loadsOlder: true, last: 122, first: 21 }],
  ["keeps what new messages push off the latest page", { loadsOlder: false, last: 122, first: 71 }],
  ["starts over rather than leave a gap", { loadsOlder: true, last: 175, first: 126 }],
])("a refresh %s", async (_name, { first, last, loadsOlder }) => {
  const { contents, loadOlder, result, say } = await openThread(120)
  if (loadsOlder) await loadOlder()
  // With 122 messages the latest page is 73 to 122 and overlaps what was loaded. With 175 it is
  // 126 to 175, so 121 to 125 would be missing after 120, and the list starts over at 126.
  numbers(121, last).forEach(say)
  act(result.current.refresh)
  await until(() => contents().includes(`${last}`))
  expect(contents()).toEqual(numbers(first, last))
  await loadOlder()
  // Paging goes on from the oldest message shown: from 126 back to 76, from 71 back to 21, and
  // from 21 back to 1.
  expect(contents()).toEqual(numbers(Math.max(1, first - 50), last))
})

test("no render of a refresh lacks what new messages push off the latest page", async () => {
  const { contents, firstShown, result, say } = await openThread(60)
  // Forgets the renders of the first load, which began without messages.
  firstShown.length = 0
  say("61")
  act(result.current.refresh)
  await until(() => contents().includes("61"))
  // The refreshed page is 12 to 61. A render that showed it without the kept message would have
  // added "12" here.
  expect([...new Set(firstShown)]).toEqual(["11"])
})

test("a message that the backend has removed doesn't come back among the older ones", async () => {
  const { contents, loadOlder, result, say, thread } = await openThread(60)
  await loadOlder()
  // Removes "60". The new latest page reaches back to "12", so a message missing within that range
  // is gone, not merely pushed off the page.
  thread.messages.pop()
  numbers(61, 62).forEach(say)
  act(result.current.refresh)
  await until(() => contents().includes("62"))
  expect(contents()).toEqual([...numbers(1, 59), "61", "62"])
})

test("an older page that arrives after a thread change is ignored, and no thread gives the idle state", async () => {
  const { controls, loadOlder, rerender, result, thread, world } = await openThread(120)
  const other = world.threads.add({ ownerId: MARA.id, title: "Renewal" })
  // One more than a page, so this thread also has an older page to load.
  numbers(1, 51).forEach((content) => world.threads.addMessage(other, { role: "user", content }))
  act(result.current.loadOlderMessages)
  rerender(other.id)
  expect(result.current).toMatchObject({ thread: null, messages: [], isLoading: true, isLoadingOlder: false })
  // Waits until both message requests of the first thread, its latest page and the older one, have
  // been recorded.
  await until(() => !result.current.isLoading && controls.requestsTo(new RegExp(`${thread.id}/messages`)).length === 2)
  await loadOlder()
  // Compares ids, because both threads hold messages with the same texts.
  expect(result.current.messages.map(({ id }) => id)).toEqual(other.messages.map(({ id }) => id))

  rerender(null)
  expect(result.current).toMatchObject({ thread: null, messages: [], isLoading: false, error: null })
})

test.each([
  [THREAD, "Failed to load thread"],
  [MESSAGES, "Failed to load messages"],
])("a failed first read of %s is an error until a refresh succeeds", async (path, message) => {
  const { result } = await openThread(1, { path, refuse: UNAVAILABLE })
  expect([result.current.error?.message, result.current.isNotFound]).toEqual([message, false])
  act(result.current.refresh)
  await until(() => !result.current.isLoading)
  expect(result.current).toMatchObject({ error: null, thread: { title: "Pilot" }, messages: [{ content: "1" }] })
})

test("a deleted thread shows nothing of what was loaded, even if only one read says so", async () => {
  const { controls, result, thread, world } = await openThread(60)
  world.threads.remove(thread)
  // The read of the thread fails without saying why, so only the read of the messages can tell
  // that it is gone.
  controls.addFault({ path: THREAD, refuse: UNAVAILABLE })
  act(result.current.refresh)
  await until(() => result.current.isNotFound)
  expect(result.current).toMatchObject({ thread: null, messages: [], hasMoreMessages: false })
  expect(result.current.error?.message).toBe("Failed to load thread")
})

test("stale messages stay and are retried at growing delays; the recovery leaves no gap after the older pages", async () => {
  const { contents, controls, loadOlder, result, say } = await openThread(60)
  const advance = stopClock()
  const timeouts = recordTimeouts()
  // Other timers are recorded too, so only the known retry delays are kept.
  const retryDelays = () => timeouts.filter((ms) => DELAYS.includes(ms))

  // Six refusals cover the refresh and the first five retries; the sixth retry succeeds.
  controls.addFault({ path: MESSAGES, refuse: UNAVAILABLE, times: DELAYS.length })
  act(result.current.refresh)
  for (const [index, delay] of DELAYS.entries()) {
    await until(() => retryDelays().length > index)
    expect([result.current.error, contents().length]).toEqual([null, 50])
    // The last delay is left pending, so that older messages can be loaded before the recovery.
    if (index < DELAYS.length - 1) await advance(delay)
  }
  expect(retryDelays()).toEqual(DELAYS)

  await loadOlder()
  say("61")
  await advance(60_000)
  await until(() => contents().includes("61"))
  // The thread itself was read twice, at first and on the refresh: the retries repeat only the
  // read that failed.
  expect([contents(), retryDelays(), controls.requestsTo(THREAD).length]).toEqual([numbers(1, 61), DELAYS, 2])
})
