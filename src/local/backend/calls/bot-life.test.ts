import { expect, onTestFinished, test, vi } from "vitest"
import { PILOT_REVIEW } from "#local/recording-sdk/call-script.ts"
import { sendBotAtStart } from "../preferences/auto-join.ts"
import { MINUTE_MS } from "../time.ts"
import { IDRIS, makeWorld } from "../world.ts"
import { removeBot, sendBot } from "./bot-life.ts"
import { progressOf } from "./bot-progress.ts"
import { storedTranscriptOf } from "./stored-transcript.ts"

const link = "https://zoom.us/j/95500000009"

const setUp = (startsInMinutes: number) => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] })
  const world = makeWorld(() => Date.now())
  onTestFinished(() => {
    world.stop()
    vi.useRealTimers()
  })
  const meeting = world.calendar.addMeeting(IDRIS, { title: "Kick-off", startsInMinutes, meetingLink: link })
  const ended: Array<string> = []
  world.on("calls", ({ call, type }) => type === "ended" && ended.push(call.id))
  const send = () => sendBot(world, { ownerId: IDRIS.id, threadId: null, title: null, link })
  return { world, meeting, ended, send, bots: () => world.calls.botSessions.filter((bot) => bot.link === link) }
}

test("a bot records the whole call with its owner as the host, and leaves when the call is over", () => {
  const { ended, send } = setUp(0)
  const bot = send()
  vi.advanceTimersByTime(5000 + PILOT_REVIEW.endsAt)
  expect(ended).toEqual([bot.id])
  expect(progressOf(bot, Date.now())).toMatchObject({ status: "ended", endReason: "call_over" })

  const { participants, segments } = storedTranscriptOf(bot, bot.endedAt!)
  expect(participants).toEqual([IDRIS.name, "Ada Vessim"])
  expect(segments.map(({ text }) => text)).toEqual(
    PILOT_REVIEW.steps.flatMap((step) => ("text" in step ? step.text : [])),
  )
  expect(segments.slice(0, 2)).toMatchObject([{ speaker: IDRIS.name, speakerRole: "seller" }, { speakerRole: "buyer" }])
  expect(segments.every(({ endTime, startTime }) => startTime < endTime)).toBe(true)
})

test("a bot that is removed hears nothing more, and its end is announced once", () => {
  const { ended, send, world } = setUp(0)
  const bot = send()
  vi.advanceTimersByTime(15_000)
  const heard = structuredClone(bot.transcript)
  removeBot(world, bot)
  vi.advanceTimersByTime(PILOT_REVIEW.endsAt)
  expect(heard).not.toEqual([])
  expect(bot.transcript).toEqual(heard)
  expect(ended).toEqual([bot.id])
})

test("a bot that nobody lets in fails after ten minutes", () => {
  const bot = setUp(60).send()
  vi.advanceTimersByTime(10 * MINUTE_MS - 1)
  expect(progressOf(bot, Date.now()).status).toBe("joining")
  vi.advanceTimersByTime(1)
  expect(progressOf(bot, Date.now()).status).toBe("failed")
})

test.each([
  ["all_meetings", 1],
  ["off", 0],
] as const)("with auto-join %s at the start, a booked bot is sent %i times", (modeAtStart, sent) => {
  const { bots, meeting, world } = setUp(30)
  const preferences = world.preferences.of(IDRIS.id)
  preferences.scheduledBots.add(meeting.id)
  sendBotAtStart(world, IDRIS, meeting.id)
  preferences.autoJoin = modeAtStart
  vi.advanceTimersByTime(30 * MINUTE_MS - 1)
  expect(bots()).toEqual([])
  vi.advanceTimersByTime(1)

  for (const bot of bots()) removeBot(world, bot)
  sendBotAtStart(world, IDRIS, meeting.id)
  expect(bots()).toHaveLength(sent)
})
