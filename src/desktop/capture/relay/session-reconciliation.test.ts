/*
 * Tests the stored marker of the active session against an in-memory store: what a launch reports
 * as stale, which marker survives, and what a disk failure does.
 */
import { expect, test } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { FileSystemError } from "../../platform/file-system.ts"
import { makeMemoryStore } from "../../shell/storage/memory-store.fixture.ts"
import type { ActiveSessionMarker } from "../../shell/storage/persisted-entries.ts"
import { makeSessionReconciliation } from "./session-reconciliation.ts"

const setUp = (markers?: ReadonlyArray<ActiveSessionMarker>) => {
  const { run, runFork } = makeTestRuntime()
  const store = makeMemoryStore(markers)
  const warnings: Array<string> = []
  const marker = makeSessionReconciliation({
    store,
    runFork,
    currentUserId: () => "mara",
    log: (message) => void warnings.push(message),
  })
  // Plays the launch and returns the ids handed to `onStale`.
  const staleSessions = async () => {
    const stale: Array<string> = []
    await run(marker.reconcile((sessionId) => stale.push(sessionId)))
    return stale
  }
  return { marker, staleSessions, store, warnings }
}

// Without a `userId` there is no account to compare, so the session is reported at once and its
// marker removed.
test("a marker without a user counts as the signed-in user's", async () => {
  const { staleSessions, store } = setUp([{ sessionId: "one" }])
  expect([await staleSessions(), store.value]).toEqual([["one"], []])
})

// `clearActive` compares ids with the marker last kept, so a late end of "one" leaves "two" alone.
test("the end of an earlier session keeps the marker of a later one", () => {
  const { marker, store } = setUp()
  marker.markActive("one")
  marker.markActive("two")
  marker.clearActive("one")
  expect(store.value).toEqual([{ sessionId: "two", userId: "mara" }])
})

// Reading and writing each turn the error into a warning, hence two warnings and no stale session.
test("a failing disk stops neither the launch nor a recording", async () => {
  const { marker, staleSessions, store, warnings } = setUp([{ sessionId: "one" }])
  store.failWith(new FileSystemError({ message: "disk full" }))
  expect(await staleSessions()).toEqual([])
  marker.markActive("two")
  expect(warnings).toEqual([
    "session marker read failed; treating as absent",
    "session marker persist failed (disk error)",
  ])
})
