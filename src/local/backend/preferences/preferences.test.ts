import { expect, test } from "vitest"
import { IDRIS_MEETINGS } from "../calendar/calendar-seed.ts"
import { connectWeb, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS } from "../world.ts"

const SERIES = "series-weekly-pipeline"
const THIS_WEEK = "event-weekly-pipeline-review"

test("a meeting's own choice comes before that of its series, until the series is chosen or cleared again", async () => {
  const { callBots, desktopShell } = (await connectWeb()).api
  const modes = async () => {
    const { meetings } = await run(callBots.getMeetingCallPreferences({ query: {} }))
    return meetings.filter((one) => one.calendarEventId.startsWith(THIS_WEEK)).map((one) => one.effectiveMode)
  }
  const forSeries = desktopShell.setPerMeetingOverride({
    payload: { scope: "series", seriesId: SERIES, mode: "do_not_record" },
  })
  const forOne = (calendarEventId: string) =>
    desktopShell.setPerMeetingOverride({ payload: { calendarEventId, mode: "call_participant" } })

  await run(forSeries)
  await run(forOne(THIS_WEEK))
  expect(await modes()).toEqual(["call_participant", "do_not_record"])
  await run(forSeries)
  expect(await modes()).toEqual(["do_not_record", "do_not_record"])
  await run(forOne(THIS_WEEK))
  await run(desktopShell.clearPerMeetingOverride({ params: { overrideKey: SERIES }, query: { scope: "series" } }))
  expect(await modes()).toEqual(["notetaker", "notetaker"])
  expect(await refusalOf(forOne("series-forecast"))).toBe("OverrideTargetIsSeries")
})

test("auto-join books a bot for the meetings that its mode covers, until the migration turns it off", async () => {
  const { clientOf, world } = await connectWeb()
  const { callBots, desktopShell } = clientOf(IDRIS.id)
  const sync = () => run(callBots.syncAutoJoinMeetings({}))
  for (const { id } of IDRIS_MEETINGS)
    world.calendar.removeMeeting(world.calendar.meetings.find((one) => one.id === id)!)
  const external = { title: "Intro", startsInMinutes: 60, guests: ["ada@vessim.example"] }
  world.calendar.addMeeting(IDRIS, external)
  world.calendar.addMeeting(IDRIS, { ...external, meetingLink: "https://zoom.us/j/95511122233" })

  expect(await refusalOf(callBots.setAutoJoinPreference({ payload: {} }))).toBe("AutoJoinBadRequest")
  await run(callBots.setAutoJoinPreference({ payload: { enabled: true } }))
  expect(await sync()).toMatchObject({ scheduled: 4, cancelled: 0 })
  await run(callBots.setAutoJoinPreference({ payload: { mode: "external_only" } }))
  expect(await sync()).toMatchObject({ scheduled: 0, cancelled: 3, unchanged: 1 })
  await run(desktopShell.applyMigration({}))
  expect(await run(callBots.getAutoJoinPreference({}))).toEqual({ enabled: false, mode: "off" })
  expect(await sync()).toMatchObject({ scheduled: 0, cancelled: 0, unchanged: 0 })
})
