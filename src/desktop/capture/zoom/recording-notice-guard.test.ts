/*
 * Checks how long and for which meetings the guard remembers a posted notice, using a real file in
 * a temporary folder. Restarts are simulated by building a new guard over the same file, and time
 * is passed in as plain numbers. What a later launch knows must therefore have gone through the
 * file.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { makeRealFileSystem } from "../../platform/file-system.ts"
import { makeJsonFileRecordingNoticeStore } from "../../shell/storage/file-stores.ts"
import { makeRecordingNoticeGuard, type NoticeIdentity } from "./recording-notice-guard.ts"

const MINUTE = 60_000
const LINK = "https://zoom.us/j/95512345678"
const MEETING: NoticeIdentity = {
  calendarEventId: null,
  linkSource: "zoom",
  meetingLink: `${LINK}?pwd=secret`,
  recallWindowId: "w1",
}

const setUp = () => {
  const folder = mkdtempSync(join(tmpdir(), "orvo-notice-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, "recording-notice-guard.json")
  const { logs, run } = makeTestRuntime()
  /** A new run of the app, which knows only what is in the file. */
  const launchAt = async (time: number, file = path) => {
    const store = makeJsonFileRecordingNoticeStore(makeRealFileSystem(), file)
    const guard = makeRecordingNoticeGuard({ store, now: () => time })
    await run(guard.hydrate)
    return guard
  }
  // Each question is a new launch at that time. A true answer also renews the entry and writes it,
  // so one question affects the next.
  const postedAt = async (time: number, identity = MEETING) => run((await launchAt(time)).alreadyPosted(identity, time))
  return { folder, launchAt, logs, path, postedAt, run }
}

// The touch at 5 min keeps the entry for the question at 13 min, which renews it, and so does the
// one at 1 ms before 23 min. The last question comes exactly 10 min after that, and an entry of
// that age has expired.
test("remembers a meeting across restarts for ten minutes after its last renewal, without its passcode", async () => {
  const { launchAt, path, postedAt, run } = setUp()
  expect(await postedAt(0)).toBe(false)
  const guard = await launchAt(0)
  await run(guard.recordPosted(MEETING, 0))
  await run(guard.recordPosted(MEETING, MINUTE))
  await run(guard.touch(MEETING, 5 * MINUTE))
  expect(JSON.parse(readFileSync(path, "utf8"))).toEqual([
    { ...MEETING, meetingLink: LINK, postedAt: 0, lastSeenAt: 5 * MINUTE },
  ])
  expect(await postedAt(13 * MINUTE)).toBe(true)
  expect(await postedAt(23 * MINUTE - 1)).toBe(true)
  expect(await postedAt(33 * MINUTE - 1)).toBe(false)
})

// Both sides have no calendar event here, so the source must be equal and the room or window must
// match. Another host with the same meeting number is the same room, but another number isn't,
// even in the same window.
test.each<[Partial<NoticeIdentity>, boolean]>([
  [{ meetingLink: "https://us02web.zoom.us/j/95512345678", recallWindowId: "w2" }, true],
  [{ meetingLink: null }, true],
  [{ meetingLink: null, recallWindowId: "w2" }, false],
  [{ meetingLink: "https://zoom.us/j/95500000000" }, false],
  [{ linkSource: "sdk" }, false],
])("with %j it is the same meeting: %s", async (difference, same) => {
  const { launchAt, postedAt, run } = setUp()
  await run((await launchAt(0)).recordPosted(MEETING, 0))
  expect(await postedAt(MINUTE, { ...MEETING, ...difference })).toBe(same)
})

// When the new identity has an event, only the event id counts, so an entry without one doesn't
// match it. When it has none, the room decides.
test.each([
  { first: "event-a", next: "event-b", afterMinutes: 1, same: false },
  { first: "event-a", next: "event-a", afterMinutes: 9, same: true },
  { first: "event-a", next: "event-a", afterMinutes: 11, same: false },
  { first: null, next: "event-a", afterMinutes: 1, same: false },
  { first: "event-a", next: null, afterMinutes: 9, same: true },
  { first: "event-a", next: null, afterMinutes: 11, same: false },
])("in one room, $next is the same meeting as $first, $afterMinutes min before: $same", async (row) => {
  const { launchAt, postedAt, run } = setUp()
  await run((await launchAt(0)).recordPosted({ ...MEETING, calendarEventId: row.first }, 0))
  expect(await postedAt(row.afterMinutes * MINUTE, { ...MEETING, calendarEventId: row.next })).toBe(row.same)
})

test("keeps the good entries of a damaged file, and takes one without a source for the SDK's", async () => {
  const { path, postedAt } = setUp()
  // The 7 is dropped, and the other entry has no `linkSource`.
  writeFileSync(path, JSON.stringify([7, { meetingLink: LINK, recallWindowId: null, postedAt: 0, lastSeenAt: 0 }]))
  expect(await postedAt(MINUTE, { ...MEETING, linkSource: "sdk" })).toBe(true)
})

test("works from memory when its file can be neither read nor written", async () => {
  const { folder, launchAt, logs, run } = setUp()
  // A folder stands where the file should be, so reading and writing both fail.
  const guard = await launchAt(0, mkdtempSync(join(folder, "not-a-file-")))
  await run(guard.recordPosted(MEETING, 0))
  expect(logs.map(({ message }) => message)).toEqual([
    "recording notice guard: hydrate failed — starting empty",
    "recording notice guard: persist failed — keeping in-memory state",
  ])
  expect(await run(guard.alreadyPosted(MEETING, MINUTE))).toBe(true)
})
