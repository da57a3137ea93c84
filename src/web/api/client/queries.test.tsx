// @vitest-environment happy-dom
import { RegistryProvider, useAtomValue } from "@effect/atom-react"
import { render, screen } from "@testing-library/react"
import { Effect, Option } from "effect"
import { AsyncResult, AtomRegistry } from "effect/reactivity"
import { expect, onTestFinished, test, vi } from "vitest"
import { stopClock } from "#testing/time.ts"
import { ThreadNavGroup } from "../threads/thread-nav-group.ts"
import { ApiClient } from "./api-client.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { cachedAtom, type CacheOptions, FOCUS_REREAD_DELAY_MS, invalidateKeys } from "./reactivity.ts"

const NAV = "/api/v1/threads/nav"
const nav = (options?: CacheOptions) => ApiClient.query(ThreadNavGroup, "getThreadNav", options)
const pinThread = ApiClient.mutation(ThreadNavGroup, "pinThread")

const makeRegistry = () => {
  const registry = AtomRegistry.make({ timeoutResolution: 10 })
  onTestFinished(() => registry.dispose())
  return registry
}

const Pins = () => {
  const result = useAtomValue(nav({ reactivityKeys: ["threads", "thread-pins"] }))
  return <p>{AsyncResult.isSuccess(result) ? `${result.value.pinned.length} pinned` : "loading"}</p>
}

test("two views share one request, and both show a write that names their key", async () => {
  const { controls, world } = await connectToLocalBackend()
  render(
    <RegistryProvider>
      <Pins />
      <Pins />
    </RegistryProvider>,
  )
  expect(await screen.findAllByText("2 pinned")).toHaveLength(2)
  expect(controls.requestsTo(NAV)).toHaveLength(1)

  await pinThread({ path: { id: world.threads.all[2]!.id }, reactivityKeys: ["threads", "thread-pins"] })
  expect(await screen.findAllByText("3 pinned")).toHaveLength(2)
  expect(controls.requestsTo(NAV)).toHaveLength(2)
})

test("equivalent options return the same atom", () => {
  const page = (limit?: number) => ApiClient.query(ThreadNavGroup, "getThreadNav", { urlParams: { limit } })
  expect(page(undefined)).toBe(nav())
  expect(page(5)).toBe(page(5))
  expect(page(5)).not.toBe(page(6))
  expect(nav({ reactivityKeys: { lists: ["threads"], pins: ["thread-pins"] }, timeToLive: "1 minute" })).toBe(
    nav({ reactivityKeys: ["thread-pins", "threads"], timeToLive: 60_000 }),
  )
})

test("a query keeps its last good value while it runs again and after that has failed", async () => {
  const { controls } = await connectToLocalBackend()
  const registry = makeRegistry()
  const atom = nav({ reactivityKeys: ["threads"] })
  const state = () => {
    const result = registry.get(atom)
    return [result._tag, result.waiting, Option.getOrNull(AsyncResult.value(result))?.pinned.length]
  }
  registry.mount(atom)
  await vi.waitFor(() => expect(state()).toEqual(["Success", false, 2]))

  invalidateKeys(["skills"])
  await expect(pinThread({ path: { id: crypto.randomUUID() }, reactivityKeys: ["threads"] })).rejects.toMatchObject({
    _tag: "ThreadNotFound",
  })
  expect([state(), controls.requestsTo(NAV).length]).toEqual([["Success", false, 2], 1])

  controls.addFault({ path: NAV, refuse: { status: 500 } })
  invalidateKeys(["threads"])
  expect(state()).toEqual(["Success", true, 2])
  await vi.waitFor(() => expect(state()).toEqual(["Failure", false, 2]))
  invalidateKeys(["threads"])
  await vi.waitFor(() => expect(state()).toEqual(["Success", false, 2]))
})

test.each([
  [undefined, "Initial"],
  ["1 minute", "Success"],
  ["Infinity", "Success"],
] as const)("with the time to live %s, the next reader finds %s", async (timeToLive, found) => {
  await connectToLocalBackend()
  const registry = makeRegistry()
  const atom = nav({ timeToLive })
  const leave = registry.mount(atom)
  await vi.waitFor(() => expect(registry.get(atom)._tag).toBe("Success"))
  leave()
  await new Promise((resolve) => setTimeout(resolve, 30))
  expect(registry.get(atom)._tag).toBe(found)
})

test("a cached result that a write has invalidated is reloaded for its next reader", async () => {
  const { world } = await connectToLocalBackend()
  const registry = makeRegistry()
  const atom = nav({ reactivityKeys: ["threads"], timeToLive: "1 minute" })
  const pinned = () => AsyncResult.getOrThrow(registry.get(atom)).pinned.length
  const leave = registry.mount(atom)
  await vi.waitFor(() => expect(pinned()).toBe(2))
  leave()
  await pinThread({ path: { id: world.threads.all[2]!.id }, reactivityKeys: ["threads"] })
  registry.mount(atom)
  await vi.waitFor(() => expect(pinned()).toBe(3))
})

test("a second write doesn't abort the first, and each gets its own result", async () => {
  const { controls, world } = await connectToLocalBackend()
  const thread = world.threads.all[2]!
  controls.addFault({ path: `/api/v1/threads/${thread.id}/pin`, delayMs: 50 })
  const writes = [thread.id, crypto.randomUUID()].map((id) => pinThread({ path: { id } }))
  expect(await Promise.allSettled(writes)).toMatchObject([
    { status: "fulfilled" },
    { reason: { _tag: "ThreadNotFound" } },
  ])
  expect(thread.pinnedAt).not.toBeNull()
})

test("a write whose answer was lost invalidates its keys, as it may have been made", async () => {
  const { controls, world } = await connectToLocalBackend()
  const registry = makeRegistry()
  const atom = nav({ reactivityKeys: ["threads"] })
  registry.mount(atom)
  await vi.waitFor(() => expect(registry.get(atom)).toMatchObject({ _tag: "Success", waiting: false }))
  controls.addFault({ path: /pin$/, drop: true, times: 2 })
  const write = pinThread({ path: { id: world.threads.all[2]!.id }, reactivityKeys: ["threads"] })
  await expect(write).rejects.toMatchObject({ _tag: "RequestError" })
  expect(registry.get(atom).waiting).toBe(true)
})

test("what no event announces is read again a moment after the user returns to the window", async () => {
  const advance = stopClock()
  const registry = makeRegistry()
  let reads = 0
  const read = Effect.sync(() => ++reads)
  const leave = registry.mount(cachedAtom(read, { rereadOnFocus: true }))
  registry.mount(cachedAtom(read))
  expect(reads).toBe(2)
  const focusFor = async (ms: number) => {
    window.dispatchEvent(new Event("focus"))
    await advance(ms)
    return reads
  }
  expect([await focusFor(FOCUS_REREAD_DELAY_MS - 1), await focusFor(FOCUS_REREAD_DELAY_MS)]).toEqual([2, 3])
  leave()
  await advance(0)
  expect(await focusFor(FOCUS_REREAD_DELAY_MS)).toBe(3)
})
