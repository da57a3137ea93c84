// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { connectorSuggestion, needsCalendar } from "#local/backend/assistant/intents/offers.ts"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordConsole } from "#testing/page.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import type { ActionCardAction, ConnectorSuggestionAction } from "#web/api/actions/action-records.ts"
import { registerComposerFocus } from "#web/conversation/composer/composer-focus.ts"
import { useActionDismissals } from "./use-action-dismissals.ts"

const PATCH = /\/actions$/

/** A thread whose one reply suggests a connector and, after it, offers to connect the calendar. */
const openCards = async () => {
  const backend = await connectToLocalBackend()
  const { threads } = backend.world
  const thread = threads.add({ ownerId: MARA.id, title: "Cards" })
  const suggestion = connectorSuggestion("Connect Notion", [{ provider: "notion", reason: "Finds your notes" }])
  const actions = [suggestion, ...needsCalendar().actions!]
  const { id } = threads.addMessage(thread, { role: "assistant", content: "Two offers.", actions })
  const other = { id: "other", role: "assistant" as const, content: "Text", actions }
  const displayMessages = [{ id, role: "assistant" as const, content: "", actions }, other]
  const app = await renderAppHook(() => useActionDismissals({ threadId: thread.id, displayMessages }), { backend })
  const shown = () => app.result.current.withDismissals(displayMessages)
  return {
    ...app,
    shown,
    other,
    statuses: () => shown()[0]!.actions!.map((action) => "status" in action && action.status),
    stored: () => thread.messages[0]!.actions!.map((action) => "status" in action && action.status),
    dismissSuggestion: () => act(() => void app.result.current.onConnectorSuggestionDismiss(id, suggestion)),
    dismissCard: () => act(() => app.result.current.onActionCardDismiss(id, actions[1] as ActionCardAction)),
    stillPending: { ...thread.messages[0], threadId: thread.id, organizationId: MARA.organizationId },
    suggestion: suggestion as ConnectorSuggestionAction,
  }
}

test("dismissed cards close at once, and are stored one after another", async () => {
  const tracked = recordAnalytics()
  const focus = vi.fn<() => void>()
  onTestFinished(registerComposerFocus(focus))
  const { controls, dismissCard, dismissSuggestion, other, shown, statuses, stored, suggestion } = await openCards()
  const release = controls.hold({ path: PATCH })
  dismissSuggestion()
  dismissCard()
  expect([statuses(), shown()[1] === other]).toEqual([["dismissed", "dismissed"], true])
  await until(() => controls.requestsTo(PATCH).length === 1)
  release()
  await until(() => stored().every((status) => status === "dismissed"))

  expect(controls.requestsTo(PATCH).map(({ body }) => JSON.parse(body))).toEqual([
    { updates: [{ actionIndex: 0, status: "dismissed", expectedType: "connector_suggestion" }] },
    { updates: [{ actionIndex: 1, status: "dismissed" }] },
  ])
  await until(() => controls.requestsTo(/\/outcome$/).length === 1)
  const { family, kind, suggestionId } = suggestion
  expect([tracked, focus.mock.calls.length]).toEqual([
    [["connector.suggestion.closed", { suggestionId, family, kind }]],
    2,
  ])
})

test.each(["refused", "answered with a card that is still open"])(
  "a dismissal that is %s opens the card again",
  async (how) => {
    const [tracked, warnings] = [recordAnalytics(), recordConsole("warn")]
    const { controls, dismissCard, dismissSuggestion, statuses, stillPending } = await openCards()
    controls.addFault({
      path: PATCH,
      times: 2,
      refuse: how === "refused" ? { status: 500 } : { status: 200, body: stillPending },
    })
    dismissSuggestion()
    dismissCard()
    await until(() => warnings.length === 2)
    expect([statuses(), tracked]).toEqual([["pending", "pending"], []])
    expect(warnings.map(([text]) => text)).toEqual([
      "Failed to mark connector suggestion as dismissed",
      "Failed to mark calendar-connect action as dismissed",
    ])
  },
)
