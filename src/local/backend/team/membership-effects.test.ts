/*
 * Checks what joining or leaving a team does to a person's other data, such as chat deliveries,
 * connections, skills, automations and bots. The joining tests prepare data for a user outside the
 * team, admit that user, and then read the stores directly. The removal tests end access with
 * `people.endAccess`, move the clock with `advance`, and look at which bots and runs exist
 * afterwards.
 */
import { Redacted, Result } from "effect"
import { describe, expect, test } from "vitest"
import { applyDeliveryChange } from "#web/api/chat/delivery-categories.ts"
import { NEW_AUTOMATION } from "../automations/automations.fixture.ts"
import { IDRIS_MEETINGS } from "../calendar/calendar-seed.ts"
import { deliverToChat } from "../chat/chat-delivery.ts"
import type { Person } from "../people/people-store.ts"
import { sendBotAtStart } from "../preferences/auto-join.ts"
import { checkWording } from "../skills/skill-wording.ts"
import { MINUTE_MS } from "../time.ts"
import { connectWeb, run } from "../web-client.fixture.ts"
import { IDRIS, MARA, type World } from "../world.ts"
import { admit } from "./admission.ts"
import { OSKAR, PRIYA } from "./individuals.ts"
import { isRunning } from "./merge-run-store.ts"

/** Adds the user to the team and completes the merge run. Returns the updated user. */
const join = async (world: World, person: Person): Promise<Person> => {
  await run(admit(world, person, IDRIS.organizationId))
  // The newest run is the one that `admit` has just started, so this helper needs a user whose
  // admission leads to a merge.
  const mergeRun = world.team.mergeRuns.all.at(-1)!
  // The steps are run by hand instead of waiting for their timers. A failed step stays in the
  // list, so without the `isStuck` check the loop could go on forever.
  while (isRunning(mergeRun) && !mergeRun.isStuck) world.team.mergeRuns.advance(mergeRun)
  return world.people.byId.get(person.id)!
}

describe("joining a team", () => {
  test("redirects deliveries from a channel of the user's old Slack workspace to direct messages", async () => {
    const { world } = await connectWeb()
    const { chat } = world
    world.connectors.connect(OSKAR, "slack", [])
    const { channelId } = chat.workspaceOf(OSKAR.organizationId).channels[0]!
    const destination = { type: "channel", channelId } as const
    chat.saveSettings(OSKAR.id, applyDeliveryChange(chat.settingsOf(OSKAR.id), "call_summary", { destination }))

    const summary = { category: "call_summary", title: "Call", body: "Went well.", appUrl: null } as const
    // `join` is awaited while the arguments are evaluated, so the delivery happens after the move.
    // Slack's ids for direct messages begin with D.
    expect(deliverToChat(world, await join(world, OSKAR), summary)?.channelId).toMatch(/^D/)
  })

  test("requires connections that used the old organisation's keys to be authorised again", async () => {
    const { world } = await connectWeb()
    const { connectors } = world
    connectors.changeCredential(OSKAR, "highspot", { clientId: "own", clientSecret: Redacted.make("secret") })
    connectors.connect(OSKAR, "highspot", [])
    expect(connectors.connectionOf(await join(world, OSKAR), "highspot")?.needsReauth).toBe(true)
  })

  test("keeps a numbered skill's name short enough to be saved again", async () => {
    const { world } = await connectWeb()
    // Both users get a skill with the same name of 100 characters. The join has to add " (2)" to
    // one of them and still leave a name that `checkWording` accepts.
    const wording = { name: "n".repeat(100), description: "", body: "Do it." }
    world.skills.add(IDRIS, wording)
    const skill = world.skills.add(OSKAR, wording)
    await join(world, OSKAR)
    expect(skill.name).toMatch(/n \(2\)$/)
    expect(Result.isSuccess(checkWording(skill))).toBe(true)
  })

  test("treats an automation as content, and moves it", async () => {
    const { world } = await connectWeb()
    const automation = world.automations.add(PRIYA, NEW_AUTOMATION)
    // Without content PRIYA's outcome is "repointed", as `team.test.ts` shows, so here the
    // automation alone is what turns it into a merge.
    expect(await run(admit(world, PRIYA, IDRIS.organizationId))).toMatchObject({ outcome: "merged" })
    expect(automation.organizationId).toBe(IDRIS.organizationId)
  })
})

describe("a removal", () => {
  test("removes the member's bot from its call, and cancels the scheduled ones", async () => {
    const { advance, world } = await connectWeb()
    const bot = world.calls.addBotSession({
      ownerId: IDRIS.id,
      link: "",
      platform: "zoom",
      threadId: null,
      title: null,
    })
    const meeting = world.calendar.meetingsOf(IDRIS).find(({ title }) => title === IDRIS_MEETINGS[0]!.title)!
    const preferences = world.preferences.of(IDRIS.id)
    preferences.autoJoin = "all_meetings"
    preferences.scheduledBots.add(meeting.id)

    world.people.endAccess(IDRIS.id)
    // Moves the clock to the start of the meeting, the moment for which the bot was scheduled.
    advance(Date.parse(meeting.startTime) - world.now())
    sendBotAtStart(world, IDRIS, meeting.id)
    // The one session is the bot added by hand above, so none was created for the meeting.
    expect(world.calls.botSessions.filter(({ ownerId }) => ownerId === IDRIS.id)).toHaveLength(1)
    expect(bot.ending).toBe("removed")
  })

  test("pauses the member's automations until she returns, and skips the runs in between", async () => {
    const { advance, api, world } = await connectWeb()
    const { automations, calendar, people } = world
    // Removes the automations that MARA already has, so that the runs checked below come from the
    // new one.
    automations.all.filter(({ ownerId }) => ownerId === MARA.id).forEach(automations.remove)
    await run(api.automations.createAutomation({ payload: NEW_AUTOMATION }))
    calendar.addMeeting(MARA, { title: "Missed", startsInMinutes: 50 })
    calendar.addMeeting(MARA, { title: "Due", startsInMinutes: 60 })

    people.endAccess(MARA.id)
    advance(30 * MINUTE_MS)
    people.moveToOrganization(MARA.id, MARA.organizationId)
    // No time passes after the return at minute 30, so the run for "Due" starts at that point.
    // "Missed" begins 10 minutes earlier, so its run fell into the pause and is not made up for.
    expect(automations.runs.map(({ subjectLabel }) => subjectLabel)).toEqual(["Due"])
  })
})
