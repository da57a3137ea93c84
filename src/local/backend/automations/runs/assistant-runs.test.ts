import { expect, test, vi } from "vitest"
import type { AutomationCreate } from "#web/api/automations/automation-requests.ts"
import { PersonalityStep } from "#web/api/personality/personality.ts"
import { connectAssistant } from "../../assistant/assistant.fixture.ts"
import { run } from "../../web-client.fixture.ts"
import { MARA } from "../../world.ts"
import { connectAutomations, PELLOWBY } from "../automations.fixture.ts"
import { CRM_NOTE, FOLLOW_UP, MEETING_PREP, TEMPLATES } from "../templates.ts"

const runOnce = async (fields: Partial<AutomationCreate>, reference = PELLOWBY) => {
  const connection = await connectAutomations()
  const { automations, create, untilEnded, world } = connection
  const { id } = await create({ postTarget: "subject", connectors: ["hubspot"], ...fields })
  await run(automations.runNow({ params: { id }, payload: { reference } }))
  const ended = await untilEnded()
  return {
    ...connection,
    ended,
    posted: world.threads.all.find((thread) => thread.id === ended.threadId)!.messages.at(-1)!,
  }
}

test.each([
  [
    MEETING_PREP.instructions,
    /Pellowby Foods: renewal/,
    { connectorsUsed: ["hubspot"], artifacts: [{ kind: "document" }] },
  ],
  [FOLLOW_UP.instructions, /Hi Ines/, { artifacts: [{ kind: "document" }] }],
  [TEMPLATES.at(-1)!.instructions, /open deals/, { skillsUsed: [] }],
  ["Prospect research", /Pellowby/, { skillsUsed: ["Prospect research"] }],
  ["Before each meeting, research the customer.", /Pellowby/, { artifacts: [] }],
])("the assistant carries out %j for the run's meeting", async (instructions, text, work) => {
  const { ended, posted } = await runOnce({ instructions })
  expect(ended).toMatchObject({ outcome: "succeeded", ...work })
  expect(posted.content).toMatch(text)
})

test("an agenda is moved to the meeting's thread, and only the automation's connectors are used", async () => {
  const { ended, world } = await runOnce({ instructions: "Create an agenda.", connectors: [] })
  expect(ended).toMatchObject({
    connectorsUsed: [],
    artifacts: [{ kind: "agenda", id: world.agendas.ofThread(ended.threadId!)!.id }],
  })
})

test.each([
  [{ instructions: CRM_NOTE.instructions, connectors: [] }, PELLOWBY, "connector_missing"],
  [{ instructions: FOLLOW_UP.instructions }, "event-weekly-pipeline-review", "skill_needs_input"],
  [{ instructions: "Write a haiku about autumn." }, PELLOWBY, "generation_failed"],
  // Neither meeting was recorded, and the call of another customer must not be used instead.
  [{ instructions: "Debrief this call." }, PELLOWBY, "generation_failed"],
  [{ instructions: "Debrief this call." }, "event-weekly-pipeline-review", "generation_failed"],
])("a run fails if its reply hasn't done the work: %j for %s", async (fields, reference, failureCode) => {
  const { ended, posted } = await runOnce(fields, reference)
  expect(ended).toMatchObject({ outcome: "failed", failureCode })
  expect(posted.actions).toMatchObject([{ type: "run_retry_card", runId: ended.id, messageId: posted.id }])
})

test("a debrief uses the call of the run's meeting", async () => {
  const { automations, create, untilEnded, world } = await connectAutomations()
  const reference = "event-weekly-pipeline-review"
  const { thread } = world.threads.forMeeting(reference, { ownerId: MARA.id, title: "Review", workspaceId: null })
  const call = { name: "Transcript — Review", text: "[Idris Bell] [00:00:05]: Let's begin.", createdAt: 0 }
  world.library.addArtifact({ ...call, kind: "transcript", ownerId: MARA.id, threadId: thread.id })
  const { id } = await create({ instructions: "Debrief this call." })
  await run(automations.runNow({ params: { id }, payload: { reference } }))
  expect((await untilEnded()).summary).toMatch(/^Review was .+, with Idris Bell/)
})

test("a run's summary is its result, not the opening phrase of the chatty style", async () => {
  const { automations, create, untilEnded, world } = await connectAutomations()
  world.personality.change(MARA.id, { communicationStyle: PersonalityStep.make(3) })
  await run(automations.runNow({ params: { id: (await create()).id }, payload: { reference: PELLOWBY } }))
  expect((await untilEnded()).summary).toMatch(/^Pellowby Foods: renewal is /)
})

test("a tool that needs approval fails the run; once it is allowed, a retry uses it exactly once", async () => {
  const { automations, ended, posted, untilEnded, world } = await runOnce({ instructions: CRM_NOTE.instructions })
  const { notes } = world.assistant.deals.find(({ company }) => company.startsWith("Pellowby"))!
  const before = notes.length
  expect(ended.summary).toBe("needs approval: mcp__hubspot__create_note")
  expect(posted.actions).toMatchObject([{ kind: "retry", tool: "mcp__hubspot__create_note" }])
  const request = world.threads.all.find(({ id }) => id === ended.runThreadId)!.messages.at(-1)!
  // Not "dismissed", which would mean that the user has sent a new message.
  expect(request.actions).toMatchObject([{ type: "approval_request", status: "completed", resolution: "blocked" }])
  expect((await run(automations.getAutomation({ params: { id: ended.automationId } }))).badge).toBe("needs_approval")

  const hubspot = world.connectors.connectionOf(MARA, "hubspot")!
  world.connectors.setPolicy(hubspot, [{ name: "create_note", group: "write" }], "always_allow")
  await run(automations.rerun({ params: { runId: ended.id }, payload: {} }))
  expect(await untilEnded()).toMatchObject({ outcome: "succeeded", connectorsUsed: ["hubspot"] })
  expect(notes.slice(before)).toMatchObject([{ text: expect.stringMatching(/^Next step: /) }])
})

test("the assistant runs an automation on request, and the failed run posts its retry card", async () => {
  const { ask, world } = await connectAssistant()
  world.automations.queueMs = 0
  const reply = await ask("Run Pipeline notes for Idris now")
  expect(reply.content).toMatch(/^I started \*\*Pipeline notes for Idris\*\* for /)
  const { id, threadId } = await vi.waitUntil(() => world.automations.runs.find((each) => each.threadId))
  expect(world.threads.all.find((thread) => thread.id === threadId)!.messages.at(-1)!.actions).toMatchObject([
    { type: "run_retry_card", kind: "reconnect", connector: "notion", runId: id },
  ])
})

test("the assistant doesn't start a second run while one is in progress", async () => {
  const { ask, world } = await connectAssistant()
  world.automations.queueMs = 60_000
  await ask("Run Pipeline notes for Idris now")
  expect((await ask("run pipeline notes for idris")).content).toContain("is running already")
  expect(world.automations.runs.filter(({ endedAt }) => !endedAt)).toHaveLength(1)
})
