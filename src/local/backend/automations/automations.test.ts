/*
 * Tests automations through the web client: validation, generated names, upcoming runs, ownership
 * and cards in a conversation. Each test starts from the fixture's backend, where Mara has no
 * automations, so lists and positions are predictable. Meetings, connectors and threads are
 * arranged directly in the world, while the actions under test go through the API. Refusals are
 * compared by tag or by reason.
 */
import { Effect } from "effect"
import { expect, test } from "vitest"
import { MessageId } from "#contract/common/identifiers.ts"
import type { EntityCardAction } from "#web/api/actions/action-records.ts"
import type { AutomationCardAction, AutomationCreate } from "#web/api/automations/automation-requests.ts"
import { refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA, SUNNIVA } from "../world.ts"
import { connectAutomations, NEW_AUTOMATION, PELLOWBY } from "./automations.fixture.ts"
import { existingCard, offerCard } from "./cards.ts"
import { MEETING_ENDS } from "./event-types.ts"
import { MEETING_PREP } from "./templates.ts"

const { trigger } = NEW_AUTOMATION

test("an invalid automation is rejected with the reason", async () => {
  const { automations, create, world } = await connectAutomations()
  // Takes the name that one of the cases below repeats with other capitals and spaces around it.
  await create({ name: "Taken" })
  // A thread of another user can't be the origin, and is refused with the same reason as a missing
  // one.
  const his = world.threads.add({ ownerId: IDRIS.id, title: "His" })
  // Each case changes one valid definition just enough to break a rule. The lengths are one above
  // the limits of 120 and 4,000 characters, and the tolerance is one above its limit of 25
  // minutes.
  const cases: ReadonlyArray<readonly [Partial<AutomationCreate>, object]> = [
    [{ name: " " }, { reason: "name_empty" }],
    [{ name: "n".repeat(121) }, { reason: "name_length" }],
    [{ name: " tAKEN " }, { reason: "name_taken" }],
    [{ instructions: " " }, { reason: "instructions_length" }],
    [{ instructions: "i".repeat(4001) }, { reason: "instructions_length" }],
    [{ postTarget: "origin" }, { reason: "target_kind_mismatch" }],
    [{ postTarget: "origin", originThreadId: his.id }, { reason: "target_kind_mismatch" }],
    [
      { trigger: { ...trigger, lateToleranceMinutes: 26 } },
      { reason: "trigger_bounds", bounds: { toleranceMaxMinutes: 25 } },
    ],
    [{ trigger: { ...trigger, eventType: "other" } }, { reason: "source_not_connected" }],
    [{ connectors: ["hubspot", "salesforce"] }, { reason: "connector_not_connected", connectors: ["salesforce"] }],
    [{ requiredConnectors: ["hubspot"] }, { reason: "required_connector_not_held" }],
  ]
  for (const [fields, refusal] of cases) {
    const payload = { ...NEW_AUTOMATION, ...fields }
    // Flip turns the refusal into the result, so a creation that succeeds makes the test fail.
    expect(await run(Effect.flip(automations.createAutomation({ payload })))).toMatchObject(refusal)
  }
  // Only "Taken" is there, so none of the refused definitions was stored.
  expect(await run(automations.listAutomations({}))).toHaveLength(1)
})

test("a missing name is generated, and changes are saved even without the old calendar or connector", async () => {
  const { automations, world } = await connectAutomations()
  const { name: _name, ...payload } = { ...NEW_AUTOMATION, connectors: ["hubspot"] }
  await run(automations.createAutomation({ payload }))
  // The same instructions produce the same name again, so the second automation gets a number to
  // keep names unique.
  const { id, name } = await run(automations.createAutomation({ payload }))
  expect(name).toBe("Prepare me for this meeting · 2")

  // From here on the automation refers to a connector and a calendar that the user no longer has.
  // Keeping the old connector while adding another must still be possible.
  world.connectors.disconnect(world.connectors.connectionOf(MARA, "hubspot")!)
  world.calendar.providers.delete(MARA.id)
  await run(
    automations.changeAutomation({ params: { id }, payload: { name: "Renamed", connectors: ["hubspot", "gmail"] } }),
  )
  expect(await run(automations.getAutomation({ params: { id } }))).toMatchObject({
    automation: { name: "Renamed", connectors: ["hubspot", "gmail"], trigger },
    upcoming: { known: false, runs: [] },
  })
  // Sending the trigger, even with the same values, has it validated again, and that fails without
  // a calendar.
  expect(await refusalOf(automations.changeAutomation({ params: { id }, payload: { trigger } }))).toBe(
    "InvalidAutomation",
  )
})

test("upcoming runs are the matching meetings, at their event time plus the offset, and none when off", async () => {
  const { automations, create, world } = await connectAutomations()
  // Attendees include the organizer: two guests and Mara make three, which matches, while one
  // guest makes two.
  const filter = { audience: "external", attendeeCount: [3, 5], recurring: false }
  const guests = ["ines@pellowby.example", "idris@halvorn.example"]
  // Empties the seeded calendar in place, so only the meetings below can match. Apart from the
  // first, each of them misses a single condition or is already over.
  world.calendar.meetings.length = 0
  world.calendar.addMeeting(MARA, { title: "Matches", startsInMinutes: 60, guests })
  world.calendar.addMeeting(MARA, { title: "Too few", startsInMinutes: 60, guests: guests.slice(0, 1) })
  world.calendar.addMeeting(MARA, { title: "Internal", startsInMinutes: 60, guests: [IDRIS.email, SUNNIVA.email] })
  world.calendar.addMeeting(MARA, { title: "Recurring", startsInMinutes: 60, guests, seriesId: "weekly" })
  world.calendar.addMeeting(MARA, { title: "Over", startsInMinutes: -200, guests })
  const { id } = await create({ trigger: { kind: "event", eventType: MEETING_ENDS, offsetMinutes: 120, filter } })
  const params = { id }

  // The run time is the meeting's end plus the offset: a meeting that ends at 10:30 UTC gives a
  // run at 12:30 with 120 minutes.
  expect(await run(automations.getAutomation({ params }))).toMatchObject({
    badge: "on",
    description: { triggerInWords: "2 hours after each one-off external meeting of 3 or 5+ people ends" },
    upcoming: { known: true, runs: [{ label: "Matches", runsAt: new Date("2026-03-10T12:30:00Z") }] },
  })
  await run(automations.disableAutomation({ params }))
  expect(await run(automations.getAutomation({ params }))).toMatchObject({ badge: "off", upcoming: { runs: [] } })
  // Turning the automation off empties the upcoming runs, but the meeting can still be chosen as a
  // subject.
  expect(await run(automations.listSubjectChoices({ params }))).toMatchObject([{ label: "Matches" }])
})

test("another user's automations and runs aren't listed or found, and event triggers need a calendar", async () => {
  const { automations, clientOf, create } = await connectAutomations()
  const { id } = await create()
  // Gives Mara a run as well, so that there is something the other user must not see.
  const { id: runId } = await run(automations.runNow({ params: { id }, payload: { reference: PELLOWBY } }))
  const other = clientOf(SUNNIVA.id).automations

  expect(await run(other.listAutomations({}))).toEqual([])
  expect(await run(other.listRunsForUser({ query: { limit: 20 } }))).toEqual({ runs: [] })
  // The refusal is the same as for an id that doesn't exist, so it doesn't reveal that the
  // automation is there.
  expect(await refusalOf(other.removeAutomation({ params: { id } }))).toBe("AutomationsNotFound")
  expect(await refusalOf(other.rerun({ params: { runId }, payload: {} }))).toBe("AutomationsNotFound")
  expect(await run(other.listEventTypes({}))).toMatchObject([{ available: false }, { available: false }])
})

test("a card turns a template on once, pauses it and deletes it, and stores the result of each click", async () => {
  const { automations, world } = await connectAutomations()
  const thread = world.threads.add({ ownerId: MARA.id, title: "Automate" })
  // Posts a card as an assistant message and returns a function that clicks it. The names are
  // fixed when the card is shown: a card for an existing automation carries its id, and an offer
  // carries the template's. A click is an effect, so nothing is sent until it is run.
  const show = (card: EntityCardAction) => {
    const { id } = world.threads.addMessage(thread, { role: "assistant", content: "Here.", actions: [card] })
    const names = card.automationId ? { automationId: world.automations.all[0]!.id } : { templateId: MEETING_PREP.id }
    return (action: AutomationCardAction["action"], rest: Partial<AutomationCardAction> = {}) =>
      automations.cardAction({
        payload: { threadId: thread.id, messageId: MessageId.make(id), action, ...names, ...rest },
      })
  }
  // Both helpers are functions, so each call posts a new card that reflects the automation at that
  // moment.
  const offer = () => show(offerCard(world, MARA, MEETING_PREP))
  const existing = () => show(existingCard(world, world.automations.all[0]!))

  expect(await run(offer()("skip"))).toBeNull()
  // The same card is clicked several times. The two refused clicks leave it unresolved, so the
  // valid one still works, and after that the card accepts no more.
  const click = offer()
  expect(await refusalOf(click("delete"))).toBe("InvalidCardAction")
  expect(await refusalOf(click("turn_on", { adjustments: { leadTime: 5 } }))).toBe("InvalidAutomation")
  const created = await run(click("turn_on", { adjustments: { leadTime: 45 } }))
  // The adjusted lead time also moves the tolerance: 45 minutes before the meeting leaves 40
  // minutes to be late.
  expect(created).toMatchObject({ trigger: { offsetMinutes: -45, lateToleranceMinutes: 40 } })
  // The connectors end up including HubSpot, which Mara has connected, but not Salesforce, which
  // she hasn't.
  expect(created!.connectors).toContain("hubspot")
  expect(created!.connectors).not.toContain("salesforce")
  expect(await refusalOf(click("turn_on"))).toBe("InvalidCardAction")

  expect(await run(existing()("turn_off"))).toMatchObject({ enabled: false })
  // Offering the template again turns the paused automation back on instead of adding a second
  // one, as the unchanged id shows.
  expect(await run(offer()("turn_on"))).toMatchObject({ id: created!.id, enabled: true })
  const { id: automationId } = created!
  // Both cards are posted while the automation still exists. Deleting it through the first leaves
  // the second pointing at nothing.
  const [first, stale] = [existing(), existing()]
  expect(await run(first("delete"))).toBeNull()
  expect(await refusalOf(stale("turn_off", { automationId }))).toBe("AutomationsNotFound")
  // One entry for each of the six cards, in the order they were posted. The last is null because
  // its click was refused, and a refusal isn't stored as a resolution.
  expect(thread.messages.map(({ actions }) => (actions![0] as EntityCardAction).resolution)).toEqual([
    "skipped",
    "turned_on",
    "paused",
    "turned_on",
    "deleted",
    null,
  ])
})
