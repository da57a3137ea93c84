import { expect, test } from "vitest"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { type ListHistory, MESSAGES_PER_CHUNK, nextHistory, NO_HISTORY } from "./list-entries.ts"

const said = (id: string, content = id): DisplayMessage => ({ id, role: "assistant", content })
const show = (before: ListHistory, ids: ReadonlyArray<string>, isLoadingOlder = false) =>
  nextHistory(
    before,
    ids.map((id) => said(id)),
    isLoadingOlder,
  )
const newIds = ({ entries }: ListHistory) => entries.filter(({ isNew }) => isNew).map(({ message }) => message.id)

test("an older page isn't new, a message that arrives with it is, and none is new twice", () => {
  const loaded = show(show(NO_HISTORY, ["c"], true), ["a", "b", "c", "d"])
  expect(newIds(loaded)).toEqual(["c", "d"])
  const otherThread = show(loaded, ["x"])
  expect([newIds(otherThread), newIds(show(otherThread, ["c", "d"]))]).toEqual([["x"], []])
})

test("a stored message takes the place of its pending copy, and a reload keeps unchanged messages", () => {
  const before = nextHistory(NO_HISTORY, [said("a"), said("pending-1", "Done.")], false)
  const { entries } = nextHistory(before, [said("a"), said("b", "Done.\n"), said("c", "Done.")], false)
  expect(entries.map(({ isNew, key }) => [key, isNew])).toEqual([
    ["a", true],
    ["pending-1", false],
    ["c", true],
  ])
  expect(entries[0]!.message).toBe(before.entries[0]!.message)
})

test("messages stay in their chunks when others are put before, between and after them", () => {
  const ids = Array.from({ length: 2 * MESSAGES_PER_CHUNK }, (_, index) => `m${index}`)
  const before = show(NO_HISTORY, ids)
  const after = show(before, ["older", ...ids.toSpliced(19, 0, "one", "two", "three"), "newer"])
  const chunkOf = ({ entries }: ListHistory, id: string) => entries.find(({ key }) => key === id)!.chunk
  expect(ids.map((id) => chunkOf(after, id))).toEqual(ids.map((id) => chunkOf(before, id)))
  const sizes = [...Map.groupBy(after.entries, ({ chunk }) => chunk).values()].map(({ length }) => length)
  expect(sizes).toEqual([1, 23, 20, 1])
})

test("a message that moves is drawn at its new place", () => {
  const ids = Array.from({ length: MESSAGES_PER_CHUNK + 1 }, (_, index) => `m${index}`)
  const moved = [...ids.slice(1), ids[0]!]
  const { entries } = show(show(NO_HISTORY, ids), moved)
  const drawn = [...Map.groupBy(entries, ({ chunk }) => chunk).values()].flat()
  expect(drawn.map(({ key }) => key)).toEqual(moved)
})
