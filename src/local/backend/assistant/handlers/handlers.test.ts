/*
 * Tests what happens to the cards and ratings of a reply, by calling the endpoints through a
 * client and then looking at both the response and the backend's `world`. The approval tests share
 * `withApproval`, which talks to the assistant until a reply asks for permission and returns
 * helpers bound to that message. The resumed turn stores its reply separately from the decision,
 * which is why `followUp` is awaited before the effects are checked.
 */
import { expect, test, vi } from "vitest"
import type { ApprovalDecision } from "#web/api/actions/approval.ts"
import { DRIVE_EDITING_SCOPES } from "#web/api/server/connectors/connector-scopes.ts"
import { DAY_MINUTES, MINUTE_MS } from "../../time.ts"
import { refusalOf, run } from "../../web-client.fixture.ts"
import { IDRIS, MARA } from "../../world.ts"
import { connectAssistant } from "../assistant.fixture.ts"

const LOG_NOTE = "Log a note on Tindral in HubSpot: his sister joins on Friday"
const SKILL_ANSWERS = "1. Which task is the skill for?\n- Win story\n2. When?\n- After a call\n3. How?\n- A table"

/**
 * The last prompt must lead to a reply that asks for approval, because `messageId` is taken from
 * the last message. It stays fixed afterwards, so `card` and `followUp` still refer to that
 * request when a test sends further messages.
 */
const withApproval = async (...prompts: ReadonlyArray<string>) => {
  const connection = await connectAssistant()
  const { api, ask, params, thread, world } = connection
  for (const prompt of prompts) await ask(prompt)
  const messageId = thread.messages.at(-1)!.id
  const hubspot = world.connectors.connectionOf(MARA, "hubspot")!
  return {
    ...connection,
    hubspot,
    messageId,
    decide: (decision: ApprovalDecision) => api.threads.approvalDecision({ params, payload: { messageId, decision } }),
    card: () => thread.messages.find(({ id }) => id === messageId)!.actions![0],
    // Polls until a message that names this one in `resumesMessageId` appears, and fails if none
    // comes in time.
    followUp: () => vi.waitUntil(() => thread.messages.find(({ resumesMessageId }) => resumesMessageId === messageId)),
    noteCount: () =>
      world.assistant.deals.flatMap(({ notes }) => notes).filter(({ text }) => text.includes("Friday")).length,
  }
}

// The columns are the decision, its resolution, the number of notes that exist afterwards, and
// whether the same request asks for approval again.
test.each([
  ["allow_once", "run", 1, true],
  ["always_allow", "run", 1, false],
  ["skip", "skip", 0, true],
] as const)(
  "the decision %s is stored on the card, and the turn continues",
  async (decision, resolution, notes, asksAgain) => {
    const { ask, card, decide, followUp, noteCount } = await withApproval(LOG_NOTE)
    expect(noteCount()).toBe(0)
    expect(await run(decide(decision))).toMatchObject({ resolution, effectivePolicyAtDecision: "needs_approval" })
    // A call that ran leaves one source on the follow-up and a skipped one leaves none, so the
    // expected number of notes fits here too.
    expect((await followUp()).sourceRefs ?? []).toHaveLength(notes)
    expect([noteCount(), card()]).toMatchObject([
      notes,
      { status: "completed", decision, resolution, resolvedBy: "user" },
    ])
    // The first decision has used up the checkpoint, so a repeated click can't log a second note.
    expect(await refusalOf(decide(decision))).toBe("ApprovalCheckpointNotFound")
    expect((await ask(LOG_NOTE)).actions?.[0]?.type === "approval_request").toBe(asksAgain)
  },
)

// No decision is sent here: the change of policy alone must settle the card and resume the turn.
test.each([
  ["always_allow", { resolution: "run" }, 1],
  ["off", { resolution: "blocked", blockedReason: "policy_off" }, 0],
] as const)("setting the tool to %s resolves its pending approval", async (policy, outcome, notes) => {
  const { card, followUp, hubspot, noteCount, world } = await withApproval(LOG_NOTE)
  world.connectors.setPolicy(hubspot, [{ name: "create_note", group: "write" }], policy)
  await followUp()
  expect([noteCount(), card()]).toMatchObject([notes, { ...outcome, status: "completed", resolvedBy: "policy_change" }])
})

test("a tool that lacks a permission is blocked whatever its policy, and runs once that is granted", async () => {
  const request = "Add this to my notes in Drive"
  const { ask, card, decide, followUp, thread, world } = await withApproval("Debrief my last call", request)
  const blocked = { resolution: "blocked", blockedReason: "capability_missing", missingCapability: { key: "editing" } }
  // The elements are evaluated in order, so the card is read after the decision has been made.
  // Approval doesn't help, as the missing permission outweighs it.
  expect([await run(decide("allow_once")), card()]).toMatchObject([blocked, blocked])
  expect((await followUp()).content).toContain("until you enable editing")

  // Without an argument, this changes the connection that exists at the time of the call, which
  // still lacks the editing permission.
  const allow = (connection = world.connectors.connectionOf(MARA, "drive")!) =>
    world.connectors.setPolicy(connection, [{ name: "update_doc", group: "write" }], "always_allow")
  allow()
  expect((await ask(request)).content).toContain("until you enable editing")
  expect(world.assistant.driveNotes.size).toBe(0)

  allow(world.connectors.connect(MARA, "drive", DRIVE_EDITING_SCOPES))
  await ask(request)
  // Message 0 is the first prompt and message 1 the debrief, so the notes must hold the debrief
  // and not one of the later replies about permissions.
  expect(world.assistant.driveNotes.get(MARA.id)).toEqual([thread.messages[1]!.content])
})

test("an approval requires the connector and its owner, and expires after a day or with a new message", async () => {
  const { advance, ask, card, clientOf, decide, hubspot, messageId, noteCount, world } = await withApproval(LOG_NOTE)
  // The other user passes a thread of his own, which gets past the ownership check, so the refusal
  // must come from the checkpoint belonging to a different thread.
  const own = { id: world.threads.add({ ownerId: IDRIS.id, title: "His" }).id }
  const byOther = clientOf(IDRIS.id).threads.approvalDecision({
    params: own,
    payload: { messageId, decision: "allow_once" },
  })
  expect(await refusalOf(byOther)).toBe("ApprovalCheckpointNotFound")
  world.connectors.disconnect(hubspot)
  expect(await refusalOf(decide("allow_once"))).toBe("NotConnected")
  advance(DAY_MINUTES * MINUTE_MS)
  // Skipping needs no connection, so this refusal can be due only to the day that has passed.
  expect(await refusalOf(decide("skip"))).toBe("ApprovalCheckpointNotFound")
  await ask("Thanks")
  expect([noteCount(), card()]).toMatchObject([0, { status: "dismissed" }])
})

test("the answers to the skill questions are turned into a skill once the user has confirmed it", async () => {
  const { card, decide, followUp, world } = await withApproval("Create a skill", SKILL_ANSWERS)
  expect(card()).toMatchObject({ kind: "native", nativeName: "create_skill", preview: { title: "Win story" } })
  // This refusal must leave the request pending, or the `allow_once` below would fail.
  expect(await refusalOf(decide("always_allow"))).toBe("ApprovalDecisionUnsupported")
  await run(decide("allow_once"))
  await followUp()
  expect(world.skills.all.at(-1)).toMatchObject({
    name: "Win story",
    description: "Use after a call.",
    ownerId: MARA.id,
  })
})

test("an approved message reaches Slack and a draft reaches Gmail, and the thread lists the connectors it used", async () => {
  const { api, ask, decide, followUp, params, thread, world } = await withApproval(
    "Prepare me for Tindral",
    "Send this to me on Slack",
  )
  await run(decide("allow_once"))
  await followUp()
  expect(world.chat.posted.at(-1)!.body).toBe(thread.messages[1]!.content)

  world.connectors.setPolicy(
    world.connectors.connectionOf(MARA, "gmail")!,
    [{ name: "create_draft", group: "write" }],
    "always_allow",
  )
  // Stands for a draft shown earlier. Saving it must strip the quote marks, turn the bare `>` into
  // an empty line and undo the escape before `<5`.
  world.threads.addMessage(thread, { role: "assistant", content: "A draft:\n\n> Hi Jonas,\n>\n> \\<5 trucks?" })
  await ask("Save it as a Gmail draft")
  expect(world.assistant.drafts).toMatchObject([{ to: "jonas@tindral.example", body: "Hi Jonas,\n\n<5 trucks?" }])
  const { items } = await run(api.threads.listConsultedConnectors({ params }))
  expect(items.map(({ provider }) => provider)).toEqual(["google-calendar", "hubspot", "slack", "gmail"])
})

test("a connector suggestion is dismissed only under its own type, and keeps its outcome", async () => {
  const { api, ask, clientOf, params } = await connectAssistant()
  const { actions, id: messageId } = await ask("Connect Notion")
  const dismiss = (expectedType: string) =>
    run(
      api.threads.patchMessageActions({
        params: { ...params, messageId },
        payload: { updates: [{ actionIndex: 0, status: "dismissed", expectedType }] },
      }),
    )
  // A mismatched type is no error: the request succeeds and returns the card unchanged.
  expect((await dismiss("action_card")).actions).toMatchObject([{ status: "pending" }])
  expect((await dismiss("connector_suggestion")).actions).toMatchObject([{ status: "dismissed" }])

  const suggestion = { id: actions![0]!.type === "connector_suggestion" ? actions![0]!.suggestionId : "" }
  const connected = (provider: string, client = api) =>
    client.connectorSuggestions.recordOutcome({ params: suggestion, payload: { outcome: "connected", provider } })
  expect(await refusalOf(connected("gong"))).toBe("ConnectorNotShown")
  expect(await refusalOf(connected("notion", clientOf(IDRIS.id)))).toBe("ConnectorSuggestionNotFound")
  await run(connected("notion"))
  expect(
    await run(api.connectorSuggestions.recordOutcome({ params: suggestion, payload: { outcome: "closed" } })),
  ).toEqual({
    outcome: "connected",
    connectedConnectors: ["notion"],
  })
})

test("a reply has one rating, which only its owner can give or read", async () => {
  const { api, ask, clientOf, thread, world } = await connectAssistant()
  await ask("Hello")
  const { id: messageId } = await ask("Thanks")
  const payload = { messageId, threadId: thread.id, rating: "positive" } as const
  const { id } = await run(api.feedback.submitFeedback({ payload }))
  await run(api.feedback.submitFeedback({ payload: { ...payload, rating: "negative" } }))
  expect(await run(api.feedback.getFeedback({ params: { messageId } }))).toMatchObject({ id, rating: "negative" })
  const stats = await run(api.feedback.getFeedbackStats({ query: { threadId: thread.id } }))
  // There are two replies and one rated message, since the second rating replaced the first: 0 / 1
  // are positive, and 1 / 2 are rated.
  expect(stats).toEqual({ totalPositive: 0, totalNegative: 1, positiveRate: 0, totalResponses: 2, feedbackRate: 0.5 })

  const { feedback: other } = clientOf(IDRIS.id)
  expect(await run(other.getFeedback({ params: { messageId } }))).toBeNull()
  expect(await refusalOf(other.submitFeedback({ payload }))).toBe("MessageNotFound")
  // The message is the caller's own but the thread id is a different one, which is reported
  // differently from a message that can't be found.
  const elsewhere = { ...payload, threadId: world.threads.all[0]!.id }
  expect(await refusalOf(api.feedback.submitFeedback({ payload: elsewhere }))).toBe("FeedbackThreadMismatch")
})
