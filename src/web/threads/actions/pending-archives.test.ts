import { expect, test } from "vitest"
import {
  beginArchive,
  confirmArchive,
  type Paging,
  revertArchive,
  visibleThreadsAfterArchives,
} from "./pending-archives.ts"

test.each([
  ["a failed removal shows the thread again", [beginArchive, revertArchive], false],
  ["unless another is under way", [beginArchive, beginArchive, revertArchive], true],
  ["or one has succeeded", [beginArchive, beginArchive, confirmArchive, revertArchive], true],
])("%s", (_, steps, isHidden) => {
  expect(steps.reduce<ReturnType<typeof beginArchive>>((map, step) => step(map, "a"), new Map()).has("a")).toBe(
    isHidden,
  )
})

const PAGING: Paging = { total: 30, totalKnown: true, hasSearch: false, page: 1, totalPages: 2 }

test.each<[string, string, Partial<Paging>, object]>([
  ["a thread of another page leaves the total", "x", {}, { shownTotal: 29, pageToShowInstead: null }],
  ["but not a search's", "x", { hasSearch: true }, { shownTotal: 30 }],
  ["an emptied first page gives way to the next", "a", {}, { shownTotal: 29, pageToShowInstead: 2 }],
  ["a later one to the one before", "a", { page: 2 }, { pageToShowInstead: 1, everyThreadDeleted: false }],
  ["the only thread", "a", { total: 1, totalPages: 1 }, { pageToShowInstead: null, everyThreadDeleted: true }],
  ["an unknown total proves nothing", "a", { total: 0, totalKnown: false }, { everyThreadDeleted: false }],
])("%s", (_, leaving, paging, expected) => {
  const archives = beginArchive(new Map(), leaving)
  expect(visibleThreadsAfterArchives(archives, [{ id: "a" }], { ...PAGING, ...paging })).toMatchObject(expected)
})
