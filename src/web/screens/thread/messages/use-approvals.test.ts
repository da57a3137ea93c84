// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { resolveApproval, verdictOf } from "#local/backend/assistant/turns/approvals.ts"
import { runTurn } from "#local/backend/assistant/turns/run-turn.ts"
import { INSTANT } from "#local/backend/assistant/turns/switches.ts"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { toastText } from "#testing/toasts.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { useApprovals } from "./use-approvals.ts"

const DECISION = /approval-decision$/
const LOG_NOTE = "Log a note on Tindral in HubSpot: his sister joins on Friday"
const DRAFT_SKILL = "1. Which task is the skill for?\n- Win story\n2. When?\n- After a call\n3. How?\n- A table"

/** A thread in which the assistant waits for the user's consent. */
const askedFor = async (prompt: string) => {
  const tracked = recordAnalytics()
  const backend = await connectToLocalBackend()
  const { world } = backend
  world.assistant.switches.pace = INSTANT
  const thread = world.threads.add({ ownerId: MARA.id, title: "A thread" })
  await runTurn(world, thread, { content: prompt })
  const messageId = thread.messages.at(-1)!.id

  const stored = () => [...thread.messages] as ReadonlyArray<DisplayMessage>
  const attach = vi.fn<() => void>()
  const idle = {
    threadId: thread.id,
    messages: stored(),
    isBusy: false,
    agent: { isGenerating: false, attachToActiveGeneration: attach },
    pendingUserMessageId: null,
  }
  const app = await renderAppHook((changed: Partial<typeof idle>) => useApprovals({ ...idle, ...changed }), {
    backend,
    props: {},
  })
  return {
    ...app,
    tracked,
    messageId,
    thread,
    stored,
    attach,
    decide: (decision: "allow_once" | "always_allow" | "skip") =>
      act(() => app.result.current.onApprovalDecision(messageId, decision)),
    outcome: () => app.result.current.approvalOutcomes.get(messageId),
  }
}

const DECIDED = {
  connector: ["connector.approval.decided", { connector: "HubSpot", action: "create_note", trigger: "user" }],
  skill: ["skill.write.confirmation_decided", { tool: "create_skill" }],
} as const

test.each([
  ["connector", LOG_NOTE, "allow_once", "run", "allow_once"],
  ["skill", DRAFT_SKILL, "allow_once", "run", "save"],
  ["skill", DRAFT_SKILL, "skip", "skip", "skip"],
] as const)("a %s request is decided", async (kind, prompt, decision, resolution, trackedDecision) => {
  const { attach, decide, messageId, outcome, result, tracked } = await askedFor(prompt)
  const { onApprovalDecision } = result.current
  expect(result.current.isWaitingOnUser).toBe(true)
  await decide(decision)
  expect(outcome()).toMatchObject({ kind: "resolved", decision, resolution })
  expect([result.current.isWaitingOnUser, attach.mock.calls.length]).toEqual([false, 1])
  expect(result.current.onApprovalDecision).toBe(onApprovalDecision)
  const [name, about] = DECIDED[kind]
  expect(tracked).toMatchObject([[name, { ...about, messageId, decision: trackedDecision }]])
})

test("an expired request becomes stale without a toast, and its outcome ends with the thread or a new message", async () => {
  const { decide, messageId, outcome, rerender, result, stored, thread, world } = await askedFor(LOG_NOTE)
  world.assistant.checkpoints.clear()
  await decide("allow_once")
  expect([outcome(), toastText()]).toEqual([{ kind: "stale" }, null])

  const { approvalOutcomes } = result.current
  rerender({ messages: stored() })
  expect(result.current.approvalOutcomes).toBe(approvalOutcomes)
  world.threads.changeActions(thread, messageId, (action) => ({ ...action, status: "dismissed" }) as typeof action)
  rerender({ messages: stored() })
  expect(outcome()).toBeUndefined()
  rerender({ threadId: "another" })
  rerender({})
  expect(outcome()).toBeUndefined()
})

test.each([
  ["NotConnected", "That connector is no longer connected. Reconnect it in Settings."],
  ["ProviderUnavailable", "Couldn't apply that decision. Try again."],
])("a refusal (%s) says %j, and leaves the card as it was", async (_tag, text) => {
  const { attach, controls, decide, outcome } = await askedFor(LOG_NOTE)
  const status = _tag === "NotConnected" ? 404 : 502
  controls.addFault({ path: DECISION, refuse: { status, body: { _tag, message: "" } } })
  await expect(decide("allow_once")).rejects.toMatchObject({ _tag })
  await until(() => toastText() === text)
  expect([outcome(), attach.mock.calls]).toEqual([undefined, []])
})

test("a decision whose answer is lost on its way counts, without a toast", async () => {
  const { attach, controls, decide, messageId, outcome, thread, tracked, world } = await askedFor(LOG_NOTE)
  controls.addFault({ path: DECISION, drop: true })
  resolveApproval(world, thread, messageId, world.assistant.checkpoints.get(messageId)!, verdictOf("allow_once", null))
  await decide("allow_once")
  expect([outcome(), toastText()]).toMatchObject([{ decision: "allow_once", resolution: "run" }, null])
  expect([attach.mock.calls.length, tracked[0]![1]]).toMatchObject([1, DECIDED.connector[1]])
})

test("a decision that is answered after the screen has gone starts nothing there", async () => {
  const { attach, controls, messageId, result, thread, unmount } = await askedFor(LOG_NOTE)
  const release = controls.hold({ path: DECISION })
  const deciding = result.current.onApprovalDecision(messageId, "allow_once")
  unmount()
  release()
  await deciding
  expect([attach.mock.calls, thread.messages.find(({ id }) => id === messageId)!.actions]).toMatchObject([
    [],
    [{ status: "completed" }],
  ])
})

test("a tool that is allowed in the settings lets the waiting turn go on", async () => {
  const { attach, world } = await askedFor(LOG_NOTE)
  const hubspot = world.connectors.connectionOf(MARA, "hubspot")!
  // Again until the screen listens: it doesn't hear of earlier changes.
  await vi.waitFor(() => {
    world.connectors.setPolicy(hubspot, [{ name: "create_note", group: "write" }], "always_allow")
    expect(attach).toHaveBeenCalled()
  })
})
