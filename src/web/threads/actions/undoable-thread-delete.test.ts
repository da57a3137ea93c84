import { expect, onTestFinished, test, vi } from "vitest"
import { beginArchive, confirmArchive, type PendingArchives, revertArchive } from "./pending-archives.ts"
import { makeUndoableThreadDelete } from "./undoable-thread-delete.ts"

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
    readToken: async () => tokens.shift() ?? null,
    removeOnLeaving: (id, token) => send(`leaving ${id} with ${token}`),
    remove: (id) => {
      archives = beginArchive(archives, id)
      return send(`remove ${id}`).finally(() => (archives = (refuses ? revertArchive : confirmArchive)(archives, id)))
    },
  })
  const start = () => deletes.deleteThread("a", { onFailed: () => happened.push("failed") })
  const after = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    return { happened, isHidden: archives.has("a") }
  }
  return { ...deletes, start, after }
}

test("a thread is hidden at once and deleted once, after five seconds; a late undo changes nothing", async () => {
  const { after, start } = setUp()
  const { undo } = start()
  expect(start().undo).toBe(undo)
  expect(await after(4999)).toEqual({ happened: [], isHidden: true })
  await after(1)
  undo()
  expect(await after(9000)).toEqual({ happened: ["remove a"], isHidden: true })
})

test("undo sends nothing, and a failed deletion is told; both bring the thread back", async () => {
  const { after, start } = setUp({ refuses: true })
  start().undo()
  expect(await after(9000)).toEqual({ happened: [], isHidden: false })
  start()
  expect(await after(5000)).toEqual({ happened: ["remove a", "failed"], isHidden: false })
})

test.each([
  [{ tokens: ["early"] }, ["leaving a with early"], true],
  [{ tokens: ["early"], refuses: true }, ["leaving a with early"], false],
  [{ tokens: [null] }, [], false],
])("a closing page sends with the token read before: %j", async (options, happened, isHidden) => {
  const { after, flush, start } = setUp(options)
  start()
  await after(1)
  flush()
  expect(await after(9000)).toEqual({ happened, isHidden })
})

test.each([
  ["fresh", "fresh"],
  [NEVER, "early"],
])("signing out waits a second for a fresh token, and no timer sends meanwhile: %s", async (second, used) => {
  const { after, sendPending, start } = setUp({ tokens: ["early", second] })
  start()
  await after(4500)
  const sent = sendPending()
  expect((await after(1000)).happened).toEqual([`leaving a with ${used}`])
  await sent
})
