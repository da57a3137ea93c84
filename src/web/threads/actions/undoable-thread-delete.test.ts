/*
 * Runs `makeUndoableThreadDelete` under fake timers, with hand-made dependencies in place of the
 * backend, the session and the toast. `setUp` keeps the archive map and a log of what happened,
 * and `after` moves the clock on before it returns both. The tests end an offer by hand, through
 * `offers`, and then compare the log with whether thread "a" is hidden.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { beginArchive, confirmArchive, type PendingArchives, revertArchive } from "./pending-archives.ts"
import { makeUndoableThreadDelete } from "./undoable-thread-delete.ts"

/**
 * Stands for a token read that never settles, so that only the time limit can end the wait.
 */
const NEVER = new Promise<never>(() => {})

const setUp = ({ tokens = [] as Array<string | null | Promise<never>>, refuses = false } = {}) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let archives: PendingArchives = new Map()
  const happened: Array<string> = []
  const send = async (request: string) => {
    happened.push(request)
    if (refuses) throw new Error("refused")
  }
  const deletes = makeUndoableThreadDelete({
    setArchives: (change) => (archives = change(archives)),
    // Tokens are used up in the order of the reads, and a read past the end gives null.
    readToken: async () => tokens.shift() ?? null,
    removeOnLeaving: (id, token) => send(`leaving ${id} with ${token}`),
    // Keeps the map as the real `remove` does: hidden at once, then confirmed or, when refused,
    // reverted.
    remove: (id) => {
      archives = beginArchive(archives, id)
      return send(`remove ${id}`).finally(() => (archives = (refuses ? revertArchive : confirmArchive)(archives, id)))
    },
  })
  const offers: Array<{ readonly undo: () => void; readonly end: () => void }> = []
  const start = () =>
    deletes.deleteThread("a", {
      offerUndo: (undo, end) => {
        offers.push({ undo, end })
        // Withdrawing also ends the offer, so a deletion that was taken back must ignore that end
        // instead of being sent.
        return () => {
          happened.push("offer withdrawn")
          end()
        }
      },
      onFailed: () => happened.push("failed"),
    })
  const after = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    return { happened, isHidden: archives.has("a") }
  }
  return { ...deletes, offers, start, after }
}

test("a thread is hidden at once and deleted once, when the offer ends; a late undo changes nothing", async () => {
  const { after, offers, start } = setUp()
  start()
  start()
  // A minute passes without a request, because the deletion has no timer of its own and waits for
  // the offer to end.
  expect([offers.length, await after(60_000)]).toEqual([1, { happened: [], isHidden: true }])
  offers[0]!.end()
  offers[0]!.undo()
  offers[0]!.end()
  expect(await after(1)).toEqual({ happened: ["remove a"], isHidden: true })
})

test("a thread that is opened again before it is deleted stays, and undo is no longer offered", async () => {
  const { after, start, takeBack } = setUp()
  start()
  expect([takeBack("other"), takeBack("a"), takeBack("a")]).toEqual([false, true, false])
  expect(await after(60_000)).toEqual({ happened: ["offer withdrawn"], isHidden: false })
})

test("undo sends nothing, and a failed deletion is told; both bring the thread back", async () => {
  const { after, offers, start } = setUp({ refuses: true })
  start()
  offers[0]!.undo()
  offers[0]!.end()
  expect(await after(1)).toEqual({ happened: [], isHidden: false })
  start()
  // This is the offer of the first, undone deletion. Its late end must not send the second
  // deletion of the same thread, which has `offers[1]`.
  offers[0]!.end()
  expect(await after(1)).toEqual({ happened: [], isHidden: true })
  offers[1]!.end()
  expect(await after(1)).toEqual({ happened: ["remove a", "failed"], isHidden: false })
})

test.each([
  [{ tokens: ["early"] }, ["leaving a with early"], true],
  [{ tokens: ["early"], refuses: true }, ["leaving a with early"], false],
  [{ tokens: [null] }, [], false],
])("a closing page sends with the token read before: %j", async (options, happened, isHidden) => {
  const { after, flush, start } = setUp(options)
  start()
  // Lets the token that was read ahead arrive, since `flush` uses what is there and can't wait.
  await after(1)
  flush()
  expect(await after(9000)).toEqual({ happened, isHidden })
})

test.each([
  ["fresh", "fresh"],
  [NEVER, "early"],
])("signing out waits a second for a fresh token, and sends alone meanwhile: %s", async (second, used) => {
  // The first token is read when the deletion starts, the second when `sendPending` asks for a
  // fresh one.
  const { after, offers, sendPending, start } = setUp({ tokens: ["early", second] })
  start()
  await after(1)
  const sent = sendPending()
  // The offer ends during the wait for the token. It must not send a request of its own, or the
  // deletion would go out twice.
  offers[0]!.end()
  // 1000 ms is the whole of `DELETE_TOKEN_WAIT_MS`, after which the read that never settles gives
  // way to "early".
  expect((await after(1000)).happened).toEqual([`leaving a with ${used}`])
  await sent
})
