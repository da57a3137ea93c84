import { expect, it } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { makeTestRead, meetingsWithin } from "../call-cards/reminders.fixture.ts"
import { meetingAt, MINUTE, SECOND } from "../meetings.fixture.ts"
import { makeTrayCalendarPoll } from "./tray-calendar-poll.ts"

const at = (day: number, hour: number, minute: number) => new Date(2026, 2, day, hour, minute).getTime()
const MEETINGS = [
  meetingAt("over", at(10, 11, 15)),
  meetingAt("running over", at(10, 11, 16)),
  meetingAt("tomorrow night", at(11, 23, 59)),
  meetingAt("the day after", at(12, 0, 0)),
]

const setUp = () => {
  const time = makeTestRuntime(at(10, 12, 0))
  const session = { ready: true, epoch: 0 }
  const calendar = makeTestRead(time.now, (range) => meetingsWithin(MEETINGS, range))
  const passedOn: Array<Array<string>> = []
  const poll = makeTrayCalendarPoll({
    ...time,
    apiClient: { getCalendarMeetings: calendar.read },
    isSessionReady: () => session.ready,
    sessionEpoch: () => session.epoch,
    onMeetings: (meetings) => passedOn.push(meetings.map(({ id }) => id)),
  })
  return { ...time, ...poll, session, calendar, passedOn }
}

it("reads at once, from the meetings that may still run to the end of tomorrow", async () => {
  const { hook, passedOn, run } = setUp()
  await run(hook.initialize)
  expect(passedOn).toEqual([["running over", "tomorrow night"]])
})

it("drops a read whose session ended, and retries a failed one at the next tick", async () => {
  const { advance, calendar, hook, logged, passedOn, pollNow, run, session } = setUp()
  calendar.delayMs = SECOND
  await run(hook.initialize)
  Object.assign(session, { ready: false, epoch: 1 })
  await advance(SECOND)
  session.ready = true
  calendar.failing = true
  pollNow()
  await advance(SECOND)
  expect([passedOn, logged("TrayCalendarPoll: calendar read failed").length]).toEqual([[], 1])

  calendar.failing = false
  await advance(5 * MINUTE)
  expect(passedOn).toHaveLength(1)
})

it("keeps the meetings when a read fails, but not those of a calendar that was disconnected", async () => {
  const { calendar, hook, passedOn, pollNow, run } = setUp()
  await run(hook.initialize)
  calendar.failing = true
  pollNow()
  calendar.errorTag = "CalendarNotConnected"
  pollNow()
  expect(passedOn.slice(1)).toEqual([[]])
})

it("reads again after a change that fell into a read, but skips other ticks", async () => {
  const { advance, calendar, hook, pollAfresh, pollNow, run } = setUp()
  calendar.delayMs = SECOND
  await run(hook.initialize)
  pollNow()
  await advance(SECOND)
  expect(calendar.calls).toHaveLength(1)

  pollAfresh()
  pollAfresh()
  await advance(MINUTE)
  expect(calendar.calls).toHaveLength(3)
})
