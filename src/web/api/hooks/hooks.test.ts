// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { Effect } from "effect"
import { createElement } from "react"
import { describe, expect, test, vi } from "vitest"
import { testRegistry } from "#testing/atoms.tsx"
import { renderAppHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { toastText } from "#testing/toasts.ts"
import { Auth0SdkError } from "#web/base/auth/auth-adapter.ts"
import { RequestError } from "../client/failures.ts"
import { cachedAtom } from "../client/reactivity.ts"
import { LibraryUnavailable, OperationNotAllowed, ThreadStartFailed } from "../library/library-errors.ts"
import type { ConnectionCallbacks } from "../streams/follow-stream.ts"
import { makeCreateOnce } from "./create-once.ts"
import type { AfterRefresh, Page } from "./later-pages.ts"
import { optimisticChange, optimisticValue } from "./optimistic.ts"
import { type Query, reloadQuery } from "./read.ts"
import { reconnectsAtom } from "./reconnects.ts"
import { listenTo, sharedStream, useStream } from "./shared-stream.ts"
import { useCursorPages } from "./use-cursor-pages.ts"
import { usePagedSearch } from "./use-paged-search.ts"
import { READ_RETRY, useQuery } from "./use-query.ts"
import { useWrite } from "./use-write.ts"
import { runWrite } from "./write.ts"

/** Requests to which the test responds by hand, oldest first. */
const manualRequests = <A>() => {
  const inputs: Array<unknown> = []
  const open: Array<PromiseWithResolvers<A>> = []
  const send = (input?: unknown) => {
    inputs.push(input)
    open.push(Promise.withResolvers<A>())
    return open.at(-1)!.promise
  }
  const settle = (how: (request: PromiseWithResolvers<A>) => void) =>
    act(async () => {
      how(open.shift()!)
      await new Promise((resolve) => setImmediate(resolve))
    })
  return {
    inputs,
    send,
    query: cachedAtom(Effect.tryPromise({ try: () => send(), catch: String })),
    answer: (value: A) => settle(({ resolve }) => resolve(value)),
    fail: () => settle(({ reject }) => reject("refused")),
  }
}

describe("useQuery", () => {
  test("a failed first read shows as loading only when the user repeats it, and a failed refresh keeps the data", async () => {
    const [reads, advance] = [manualRequests<string>(), stopClock()]
    const { result } = await renderAppHook(() => useQuery(reads.query, { retry: { firstMs: 1000, maxMs: 1000 } }))
    await reads.fail()
    await advance(1000)
    expect(reads.inputs).toHaveLength(2)
    expect(result.current).toMatchObject({ data: undefined, isLoading: false, error: "refused" })
    act(result.current.refresh)
    expect(result.current).toMatchObject({ isLoading: true, error: null })
    await reads.answer("interrupted")
    await reads.answer("one")
    act(result.current.refresh)
    expect(result.current).toMatchObject({ data: "one", isLoading: false, isRefreshing: true })
    await reads.fail()
    expect(result.current).toMatchObject({ data: "one", isRefreshing: false, error: "refused" })
  })

  test("views share one poll, which waits for a slow request and ends with the last view", async () => {
    const [reads, advance] = [manualRequests<string>(), stopClock()]
    const { unmount } = await renderAppHook(function useTwoViews() {
      useQuery(reads.query, { pollMs: 1000 })
      useQuery(reads.query, { pollMs: 1000 })
    })
    await advance(2000)
    expect(reads.inputs).toHaveLength(1)
    await reads.answer("one")
    await advance(1000)
    await reads.answer("two")
    unmount()
    await advance(0)
    await new Promise((resolve) => setImmediate(resolve))
    await advance(60_000)
    expect(reads.inputs).toHaveLength(2)
  })

  test("a poll without news renders only a view that shows refreshes", async () => {
    const reads = manualRequests<ReadonlyArray<string>>()
    let seen: Array<unknown> = []
    const { result } = await renderAppHook(() => useQuery(reads.query, { quiet: true }), {
      beside: createElement(function View() {
        const { data, isRefreshing } = useQuery(reads.query)
        seen.push([data, isRefreshing])
        return null
      }),
    })
    await reads.answer(["one"])
    const first = result.current
    seen = []
    act(first.refresh)
    await reads.answer(["one"])
    expect(result.current).toBe(first)
    expect(seen).toEqual([
      [["one"], true],
      [["one"], false],
    ])
    act(first.refresh)
    await reads.answer(["two"])
    expect(result.current.data).toEqual(["two"])
    act(first.refresh)
    await reads.fail()
    expect(result.current.error).not.toBeNull()
    act(first.refresh)
    await reads.answer(["two"])
    expect(result.current.error).toBeNull()
  })

  test("a failed read is retried at growing delays until it succeeds", async () => {
    const [reads, advance] = [manualRequests<string>(), stopClock()]
    await renderAppHook(() => useQuery(reads.query, { retry: { firstMs: 1000, maxMs: 3000 } }))
    for (const delay of [1000, 2000, 3000, 3000]) {
      await reads.fail()
      const count = reads.inputs.length
      await advance(delay - 1)
      expect(reads.inputs).toHaveLength(count)
      await advance(1)
    }
    await reads.answer("one")
    await advance(60_000)
    expect(reads.inputs).toHaveLength(5)
  })

  test.each([
    ["finds no network", 5, new RequestError({ reason: "Transport", message: "" })],
    ["the backend refuses", 2, new OperationNotAllowed({ message: "" })],
  ])(
    "a first read that %s is sent %d times in a minute, of which one is the user's repeat",
    async (_, reads, error) => {
      const [advance, read] = [stopClock(), vi.fn<() => Effect.Effect<never, unknown>>(() => Effect.fail(error))]
      const query = cachedAtom(Effect.suspend(read))
      const { result } = await renderAppHook(() => useQuery(query))
      act(result.current.refresh)
      for (let seconds = 0; seconds < 60; seconds += 5) await advance(5000)
      expect(read).toHaveBeenCalledTimes(reads)
    },
  )

  test("data whose refresh has failed is refreshed again, unless the backend has refused it", async () => {
    const advance = stopClock()
    const outcomes: Array<Effect.Effect<string, unknown>> = [
      Effect.succeed("one"),
      Effect.fail(new RequestError({ reason: "Transport", message: "offline" })),
      Effect.fail(new LibraryUnavailable({})),
      Effect.fail(new ThreadStartFailed({})),
      Effect.die(new Auth0SdkError({ reason: "No new token", refreshFailureCode: "network_error" })),
      Effect.succeed("two"),
      Effect.fail(new OperationNotAllowed({ message: "refused" })),
      Effect.succeed("three"),
    ]
    const query = cachedAtom(Effect.suspend(() => outcomes.shift()!))
    const { result } = await renderAppHook(() => useQuery(query))
    act(result.current.refresh)
    expect(result.current).toMatchObject({ data: "one", error: { message: "offline" } })
    await advance(5000)
    await advance(10_000)
    await advance(20_000)
    await advance(40_000)
    expect(result.current).toMatchObject({ data: "two", error: null })
    act(result.current.refresh)
    await advance(60_000)
    expect(result.current).toMatchObject({ data: "two", error: { message: "refused" } })
  })

  test.each([
    ["an outage has failed", new RequestError({ reason: "Transport", message: "" }), 2],
    ["the backend has refused", new OperationNotAllowed({ message: "" }), 1],
  ])("a first read that %s, after the outage", async (_, error, reads) => {
    let count = 0
    const query = cachedAtom(Effect.suspend(() => (count++ === 0 ? Effect.fail(error) : Effect.succeed("data"))))
    const { registry, result } = await renderAppHook(() => useQuery(query))
    await until(() => result.current.error)
    await act(async () => registry.set(reconnectsAtom, 1))
    expect(count).toBe(reads)
  })

  test("keepPrevious bridges a change of the query, but not a change to null", async () => {
    const [first, second] = [manualRequests<string>(), manualRequests<string>()]
    const { rerender, result } = await renderAppHook(
      (query: Query<string> | null) => useQuery(query, { keepPrevious: true }),
      { props: first.query as Query<string> | null },
    )
    await first.answer("one")
    rerender(second.query)
    expect(result.current).toMatchObject({ data: "one", isPrevious: true, isLoading: false, isRefreshing: true })
    rerender(null)
    expect(result.current).toMatchObject({ data: undefined, isLoading: false })
  })
})

describe("useWrite", () => {
  const setUp = async () => {
    const [reads, writes] = [manualRequests<string>(), manualRequests<void>()]
    const app = await renderAppHook(() => ({
      shown: useQuery(reads.query).data,
      ...useWrite((name: string) => writes.send(name), {
        key: "name",
        optimistic: (name) => optimisticValue(reads.query, name),
        failureToast: "Couldn't rename",
      }),
    }))
    await reads.answer("old")
    await act(async () => ["a", "b"].forEach((name) => void app.result.current.run(name)))
    return { ...app, reads, writes }
  }

  test("writes are sent in click order, and a failure rolls back only its own value", async () => {
    const { reads, result, writes } = await setUp()
    expect([result.current.shown, result.current.pending, writes.inputs]).toEqual(["b", ["a", "b"], ["a"]])
    await writes.answer()
    await writes.fail()
    expect(result.current).toMatchObject({ shown: "a", isPending: false, error: "refused" })
    await until(() => toastText()?.includes("Couldn't rename"))
    await reads.answer("A")
    expect(result.current.shown).toBe("A")

    await act(async () => void result.current.run("c"))
    expect(result.current.error).toBeNull()
  })

  test("a write waits for the one being sent, also after an earlier one has ended", async () => {
    const { result, writes } = await setUp()
    await writes.answer()
    await act(async () => void result.current.run("c"))
    expect(writes.inputs).toEqual(["a", "b"])
    await writes.answer()
    expect(writes.inputs).toEqual(["a", "b", "c"])
  })

  test("a value that no view shows any more is read again after a write to it", async () => {
    const { reads, unmount, writes } = await setUp()
    unmount()
    await new Promise((resolve) => setImmediate(resolve)) // The registry then drops what nobody reads.
    await writes.answer()
    expect(reads.inputs).toHaveLength(2)
  })

  test("a saved value stays when the refresh after it fails", async () => {
    const { reads, result, writes } = await setUp()
    await writes.fail()
    await writes.answer()
    await reads.fail()
    expect(result.current).toMatchObject({ shown: "b", error: null })
  })

  test("after a write whose answer was lost, the value is read again", async () => {
    const reads = manualRequests<string>()
    const reread = vi.fn<() => void>()
    const errors = [
      new RequestError({ reason: "Transport", message: "offline" }),
      new OperationNotAllowed({ message: "" }),
    ]
    const { result } = await renderAppHook(() => ({
      shown: useQuery(reads.query).data,
      ...useWrite((_name: string) => Promise.reject(errors.shift()!), {
        optimistic: (name) => optimisticValue(reads.query, name),
        reread,
      }),
    }))
    await reads.answer("old")
    await act(() => result.current.run("new"))
    await reads.answer("new")
    expect([result.current.shown, reread.mock.calls.length]).toEqual(["new", 1])
    await act(() => result.current.run("refused"))
    expect([result.current.shown, reread.mock.calls.length, reads.inputs.length]).toEqual(["new", 1, 2])
  })

  test("a queued write is not sent once the user's session has ended", async () => {
    const { registry, unmount, writes } = await setUp()
    unmount()
    registry.dispose()
    await writes.answer()
    expect(writes.inputs).toEqual(["a"])
  })
})

test("a write or a reload that starts after the user's session has ended sends nothing and doesn't reject", async () => {
  const [registry, requests] = [testRegistry(), manualRequests<string>()]
  registry.dispose()
  expect(await runWrite(registry, requests.send)).toMatchObject({ ok: false, isAbandoned: true })
  expect(await reloadQuery(registry, requests.query)).toMatchObject({ data: undefined, error: expect.any(Error) })
  expect(requests.inputs).toEqual([])
})

test("an unanswered creation isn't taken for one that the user asks for an hour later", async () => {
  const [registry, advance, items] = [testRegistry(), stopClock(), new Array<{ id: string }>()]
  let isOnline = false
  const query = cachedAtom(Effect.promise(async () => [...items]))
  const createOnce = makeCreateOnce({
    key: "copy",
    query,
    itemsOf: (list) => list,
    isMadeFrom: () => isOnline,
    send: async (_name: string) => {
      items.push({ id: `${items.length}` })
      if (isOnline) return items.at(-1)!
      throw new RequestError({ reason: "Transport", message: "offline" })
    },
  })
  registry.mount(query)
  await advance(0)
  await expect(createOnce(registry, "copy")).rejects.toThrow("offline")
  isOnline = true
  await advance(3_600_000)
  expect(await createOnce(registry, "copy")).toEqual({ id: "1" })
})

test("a lost creation is neither taken for an earlier one nor repeated before the list has been read", async () => {
  const [registry, items] = [testRegistry(), new Array<{ id: string }>()]
  const offline = new RequestError({ reason: "Transport", message: "offline" })
  const fault = { reading: false, sending: null as "unsent" | "unanswered" | null }
  const query = cachedAtom(
    Effect.suspend(() => (fault.reading ? Effect.fail(offline) : Effect.succeed({ items: [...items] }))),
  )
  const createOnce = makeCreateOnce({
    key: "thread",
    query,
    itemsOf: (list) => list.items,
    isMadeFrom: () => true,
    send: async (_prompt: string) => {
      if (fault.sending !== "unsent") items.push({ id: `${items.length}` })
      if (fault.sending) throw offline
      return items.at(-1)!
    },
  })
  registry.mount(query)
  expect(await createOnce(registry, "prompt")).toEqual({ id: "0" })
  fault.sending = "unsent"
  await expect(createOnce(registry, "prompt")).rejects.toThrow("offline")

  Object.assign(fault, { reading: true, sending: "unanswered" })
  await expect(createOnce(registry, "another")).rejects.toThrow("offline")
  fault.sending = null
  await expect(createOnce(registry, "another")).rejects.toThrow("offline")
  fault.reading = false
  expect([await createOnce(registry, "another"), items.length]).toEqual([{ id: "1" }, 2])
})

test("listeners share one connection, which reconnects by its policy and ends on a final failure", async () => {
  const advance = stopClock()
  const connections: Array<ConnectionCallbacks<string>> = []
  const heard: Array<unknown> = []
  const stream = sharedStream<string>({
    connect: (callbacks) => (connections.push(callbacks), { close: () => {} }),
    retry: { firstMs: 1000, maxMs: 1000, shouldRetry: (failure) => failure?.status !== 404 },
  })
  await renderAppHook(function useTwoViews() {
    useStream(stream, { onEvent: (event) => heard.push(event) })
    useStream(stream, { onOpen: (isReopen) => heard.push(isReopen), onEnd: (failure) => heard.push(failure?.status) })
  })
  connections[0]!.onEvent("first")
  connections[0]!.onDone()
  connections[0]!.onEvent("from a closed connection")
  await advance(1000)
  connections[1]!.onOpen()
  connections[1]!.onError("gone", 404)
  await advance(60_000)
  expect([heard, connections.length]).toEqual([["first", true, 404], 2])
})

test("a stream that has ended for good is opened again by the next listener, which gets even an immediate failure", () => {
  const [registry, heard] = [testRegistry(), [] as Array<string>]
  const stream = sharedStream({ connect: ({ onError }) => (onError("refused"), { close: () => {} }), retry: null })
  listenTo(registry, stream, { onEnd: () => heard.push("first") })
  listenTo(registry, stream, { onEnd: () => heard.push("second") })
  expect(heard).toEqual(["first", "first", "second"])
})

describe("useCursorPages", () => {
  const page = (letters: string): Page<string> => ({ items: [...letters], nextCursor: letters.at(-1)! })
  const same = <A>(value: A) => value
  const withSecondPage = async (afterRefresh: AfterRefresh) => {
    const [first, later] = [manualRequests<Page<string>>(), manualRequests<Page<string>>()]
    const { result } = await renderAppHook(() =>
      useCursorPages(first.query, { toPage: same, keyOf: String, fetchPage: later.send, afterRefresh }),
    )
    await first.answer(page("bc"))
    act(() => [1, 2].forEach(result.current.loadMore))
    await later.answer(page("cde"))
    act(result.current.refresh)
    await first.answer(page("ab"))
    return { first, later, result, shown: () => result.current.items.join("") }
  }

  test.each([
    ["join", "ab", ["c"]],
    ["keep", "abcde", ["c"]],
    ["reload", "abcde", ["c", "b"]],
  ] as const)("after a refresh in %s mode the list is %s", async (mode, items, cursors) => {
    const { later, shown } = await withSecondPage(mode)
    expect([shown(), later.inputs]).toEqual([items, cursors])
  })

  test.each(["keep", "reload"] as const)("in %s mode an optimistic change is no refresh", async (mode) => {
    const [first, later] = [manualRequests<Page<string>>(), manualRequests<Page<string>>()]
    const { registry, result } = await renderAppHook(() =>
      useCursorPages(first.query, { toPage: same, keyOf: String, fetchPage: later.send, afterRefresh: mode }),
    )
    await first.answer(page("bc"))
    act(result.current.loadMore)
    await later.answer(page("de"))
    const settle = await act(async () => optimisticChange(first.query, () => page("abc"))(registry))
    expect(result.current.items.join("")).toBe("abcde")
    act(() => settle(false))
    expect([result.current.items.join(""), later.inputs]).toEqual(["bcde", ["c"]])
  })

  test("a failed reload says so, and trying again fetches the missing page", async () => {
    const { later, result, shown } = await withSecondPage("reload")
    await later.fail()
    expect([shown(), result.current.loadMoreFailed]).toEqual(["ab", true])
    act(result.current.loadMore)
    await later.answer(page("cd"))
    expect([shown(), result.current.loadMoreFailed]).toEqual(["abcd", false])
  })

  test("a failed reload isn't shown once the list has shrunk to one page", async () => {
    const { first, later, result } = await withSecondPage("reload")
    act(result.current.refresh)
    await first.answer({ items: ["a"], nextCursor: null })
    await later.fail()
    expect(result.current).toMatchObject({ items: ["a"], loadMoreFailed: false })
  })
})

test("a numbered page beyond the end is replaced by the last, and a search returns to the first", async () => {
  const advance = stopClock()
  const changes: Array<unknown> = []
  const queries = new Map<string, Query<{ items: Array<string>; total: number }>>()
  const queryOf = (request: object) => {
    const key = JSON.stringify(request)
    if (!queries.has(key)) queries.set(key, cachedAtom(Effect.succeed({ items: [key], total: 25 })))
    return queries.get(key)!
  }
  const onPageChange = (page: number, { replace }: { replace: boolean }) => changes.push([page, replace])
  const { rerender, result } = await renderAppHook(
    (page: number) => usePagedSearch(queryOf, { pageSize: 10, page, onPageChange }),
    { props: 7 },
  )
  rerender(3)
  act(() => result.current.pagination.setSearchQuery("pilot"))
  await advance(300)
  rerender(1)
  expect(changes).toEqual([
    [3, true],
    [1, true],
  ])
  expect(result.current.items).toEqual(['{"page":1,"pageSize":10,"search":"pilot"}'])
})

test("a numbered page whose refresh has failed stays without an error, and is read again", async () => {
  const advance = stopClock()
  const page = Effect.succeed({ items: ["one"], total: 1 })
  const outcomes = [page, Effect.fail(new RequestError({ reason: "Transport", message: "offline" })), page]
  const query = cachedAtom(Effect.suspend(() => outcomes.shift()!))
  const { result } = await renderAppHook(() =>
    usePagedSearch(() => query, { pageSize: 10, page: 1, onPageChange: () => {} }),
  )
  act(result.current.refetch)
  expect([result.current.items, result.current.error, outcomes]).toEqual([["one"], null, [page]])
  await advance(READ_RETRY.firstMs)
  expect(outcomes).toEqual([])
})

test("a page that has become empty is replaced by the previous one, although that one's cached total is outdated", async () => {
  const [second, third] = [21, 20].map((total) => cachedAtom(Effect.succeed({ items: [total], total })))
  const changes: Array<number> = []
  const { result } = await renderAppHook(() =>
    usePagedSearch(({ page }) => (page === 3 ? third! : second!), {
      pageSize: 10,
      page: 3,
      onPageChange: (page) => changes.push(page),
    }),
  )
  expect([result.current?.pagination.page, changes]).toEqual([2, [2]])
})
