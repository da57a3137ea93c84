/*
 * Replays events on one loaded model, then checks the rows that come out and whether the backend
 * must be asked. `after` folds the events with `reduceThreadEvent`, projects the model for a view
 * and writes the rows as one line of titles, pinned first, with a star for unread. Every case can
 * start from the same `MODEL`, since the reducer returns new models instead of changing the old
 * one. The last test compares row identity between two projections.
 */
import { expect, test } from "vitest"
import type { ThreadLogEvent } from "../events/thread-event-log.ts"
import { buildThreadNavModel, reduceThreadEvent } from "./thread-nav-model.ts"
import { type NavView, projectThreadNavRows, reuseUnchangedRows } from "./thread-nav-rows.ts"
import { activity, at, CURSOR, navPage, recent } from "./thread-nav.fixture.ts"

/** One pinned thread, and three recent ones before a page that isn't loaded. "old" is there only because it is unread. */
const MODEL = buildThreadNavModel(
  {
    ...navPage([recent("old", 10, true), recent("pin", 40), recent("a", 30), recent("b", 20)], CURSOR),
    pinned: [{ ...recent("pin", 40), kind: "thread", pinnedAt: at(1) }],
  },
  [],
)

/**
 * Neutral values, so that a case names only the part of the view it is about.
 */
const NO_VIEW: NavView = { openThreadId: null, viewedThreadId: null, newThreadId: null, hiddenIds: new Set() }

const after = (events: ReadonlyArray<ThreadLogEvent>, view: Partial<NavView> = {}) => {
  // Only the last event's `refetch` survives: a notice followed by a start gives false, though the
  // notice alone gives true.
  const last = events.reduce((result, event) => reduceThreadEvent(result.model, event), {
    model: MODEL,
    refetch: false,
  })
  const rows = projectThreadNavRows(last.model, { ...NO_VIEW, ...view })
  const list = [...rows.pinned, ...rows.recents].map(({ title, unread }) => (unread ? `${title}*` : title)).join(" ")
  return { rows, list, refetch: last.refetch }
}

const read = (threadId: string, time: number): ThreadLogEvent => ({
  type: "thread_read",
  threadId,
  lastReadAt: at(time),
})
const titled = (threadId: string, title: string): ThreadLogEvent => ({ type: "thread_titled", threadId, title })
/**
 * Shares its id and time with `noticed`, so the title shown tells which of the two won.
 */
const started: ThreadLogEvent = {
  type: "thread_started",
  threadId: "n",
  title: "own",
  startedAt: at(50),
  workspaceId: null,
}
const noticed: ThreadLogEvent = {
  type: "thread_list_changed",
  workspaceListChanged: false,
  created: { threadId: "n", title: "notice", createdAt: at(50) },
}

// The loaded page ends at "b", read and at 20. Once "old" is read, its time of 10 sorts after
// that, so it leaves the list and a refetch is needed. Activity in "x" at 5 sorts after it too if
// it is the user's own, but as a reply it is unread, sorts before "b" and so belongs among the
// loaded threads.
test.each<[string, ReadonlyArray<ThreadLogEvent>, string, boolean]>([
  ["a pinned thread shows only as pinned", [], "pin old* a b", false],
  ["a reply makes a thread unread and moves it up", [activity("b", 50), activity("pin", 50)], "pin* b* old* a", false],
  ["the user's own message only moves it", [activity("b", 50, false)], "pin old* b a", false],
  ["reading up to the reply clears it", [activity("b", 50), read("b", 50)], "pin old* b a", false],
  ["reading up to before the reply doesn't", [activity("b", 50), read("b", 49)], "pin b* old* a", false],
  [
    "an earlier read mark that comes late doesn't undo it",
    [activity("b", 50), read("b", 60), read("b", 40)],
    "pin old* b a",
    false,
  ],
  ["activity that comes after its read mark is read", [read("b", 60), activity("b", 50)], "pin old* b a", false],
  ["a read thread may sink into the next page", [read("old", 99)], "pin a b", true],
  ["activity beyond the loaded pages is ignored", [activity("x", 5, false)], "pin old* a b", false],
  ["activity among them needs the backend", [activity("x", 5)], "pin old* a b", true],
  ["a title reaches both lists", [titled("pin", "P"), titled("a", "A")], "P old* A b", false],
  ["a created thread is shown before the backend is asked", [noticed], "pin old* notice a b", true],
  ["the creator's title replaces the notice's", [noticed, started], "pin old* own a b", false],
  ["a title that came early beats both", [titled("n", "T"), noticed, started], "pin old* T a b", false],
  ["a reply that came early counts", [activity("n", 60), started], "pin own* old* a b", false],
  ["pins are the backend's to tell", [{ type: "pins_changed" }], "pin old* a b", true],
])("%s", (_, events, list, refetch) => {
  expect(after(events)).toMatchObject({ list, refetch })
})

// The view changes what is drawn, not the model: "pin" is unread there but has no star, and "old"
// is kept although it sorts after the page's end.
test.each<[string, ReadonlyArray<ThreadLogEvent>, Partial<NavView>, string]>([
  ["the thread in view is never unread", [activity("pin", 50)], { viewedThreadId: "pin" }, "pin old* a b"],
  ["the open thread stays beyond the page's end", [read("old", 99)], { openThreadId: "old" }, "pin a b old"],
  ["the new thread comes before the unread", [started], { newThreadId: "n" }, "pin own old* a b"],
  ["threads on their way out are hidden", [], { hiddenIds: new Set(["pin", "a"]) }, "old* b"],
])("%s", (_, events, view, list) => {
  expect(after(events, view).list).toBe(list)
})

test("rows and lists that didn't change keep their identity", () => {
  const before = after([]).rows
  // Both projections are built afresh, so only the reuse can make them the same object.
  expect(reuseUnchangedRows(before, after([]).rows)).toBe(before)

  const next = reuseUnchangedRows(before, after([titled("a", "A")]).rows)
  expect(next.pinned).toBe(before.pinned)
  // The recents are "old", "a" and "b", and only the retitled one may be a new object.
  expect(next.recents.map((row, index) => row === before.recents[index])).toEqual([true, false, true])
})
