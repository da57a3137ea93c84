// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { threadEventLog, withEvent } from "../events/thread-event-log.ts"
import { useThreadNav } from "./use-thread-nav.ts"

const PATH = "/api/v1/threads/nav"

test("lists that couldn't be read again are read until that succeeds, at growing delays", async () => {
  const { controls, registry, result, world } = await renderAppHook(() => useThreadNav())
  await until(() => !result.current.isLoading)
  const advance = stopClock()
  world.threads.add({ ownerId: MARA.id, title: "New" })
  controls.addFault({ path: PATH, refuse: { status: 503 }, times: 2 })
  act(() => registry.update(threadEventLog, (log) => withEvent(log, { type: "pins_changed" })))
  await until(() => result.current.error)
  for (const delay of [5000, 10_000]) {
    const count = controls.requestsTo(PATH).length
    await advance(delay - 1)
    expect(controls.requestsTo(PATH)).toHaveLength(count)
    await advance(1)
    await until(() => controls.requestsTo(PATH).length === count + 1)
    await new Promise((resolve) => setImmediate(resolve))
  }
  await until(() => !result.current.error)
  await advance(60_000)
  expect(result.current.recents.map(({ title }) => title)).toContain("New")
  expect(controls.requestsTo(PATH)).toHaveLength(4)
})
