// @vitest-environment happy-dom
import { fireEvent, screen, within } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { recordAnalytics } from "#testing/analytics.ts"
import { renderPage } from "#testing/render-app.tsx"
import { stopClock } from "#testing/time.ts"
import type { LinkAction } from "#web/api/actions/action-records.ts"
import { actionCard, button, buttonLabels, companionCard, liveSuggestion } from "./cards.fixture.ts"
import { MessageCards, type MessageCardsProps } from "./message-cards.tsx"
import { SuggestionChips } from "./suggestion-chips.tsx"

const show = async (props: Omit<MessageCardsProps, "keyPrefix">) => {
  const page = await renderPage(<MessageCards keyPrefix="m" {...props} />)
  // Merges over the props given to show, not over the previous change. A prop set in one change is
  // therefore gone in the next unless it is passed again.
  const change = (next: Partial<MessageCardsProps>) =>
    page.rerender(<MessageCards keyPrefix="m" {...props} {...next} />)
  return { ...page, change }
}

const link = (label: string): LinkAction => ({ type: "link_action", label, targetKind: "route", targetValue: "/home" })

test("All links of a message go under its first action card, and nowhere without one", async () => {
  const onLinkAction = vi.fn<() => void>()
  const actions = [link("A"), actionCard({ title: "First" }), link("B"), actionCard({ title: "Second" })]
  const { change } = await show({ actions, onLinkAction })
  const buttonsOf = (name: string) => within(screen.getByRole("region", { name })).getAllByRole("button")
  // First holds its own button plus links A and B, which makes three, although B comes after it in
  // the list. Second keeps just its own.
  expect([buttonsOf("First").length, buttonsOf("Second").length]).toEqual([3, 1])
  fireEvent.click(button("B"))
  expect(onLinkAction).toHaveBeenCalledExactlyOnceWith(link("B"))

  // With no action card to sit under, the link isn't drawn at all.
  change({ actions: [link("A")] })
  expect(buttonLabels()).toEqual([])
})

test("A second click on an action card is ignored for two seconds, or until the action has ended", async () => {
  const onActionCardCta = vi.fn<() => void>()
  const { change } = await show({ actions: [actionCard()], onActionCardCta })
  const advance = stopClock()
  // Clicks first, then returns the total number of calls so far, so a click that is ignored
  // repeats the previous number.
  const clicks = () => (fireEvent.click(button("Connect calendar")), onActionCardCta.mock.calls.length)
  // The second click falls within the pause and leaves the total at 1.
  expect([clicks(), clicks()]).toEqual([1, 1])
  await advance(2000)
  // After two seconds the next click counts, and it starts a new pause.
  expect(clicks()).toBe(2)
  change({ isActionInProgress: true })
  // Going from in progress to ended lifts that pause without the clock moving, so the next click
  // is the third call.
  change({ isActionInProgress: false })
  expect(clicks()).toBe(3)
  expect(onActionCardCta).toHaveBeenLastCalledWith("connect_google_calendar")
})

// Each row gives the label passed in, the one shown at rest and the one shown while working. A
// label that begins with "connect" changes its verb form; the other just gains an ellipsis.
test.for([
  ["CONNECT Calendar", "Connect calendar", "Connecting…"],
  ["Book a demo", "Book a demo", "Book a demo…"],
] as const)("Only the clicked card shows progress, for as long as it takes: %s", async ([ctaLabel, shown, working]) => {
  const { change } = await show({ actions: [actionCard({ ctaLabel }), actionCard({ ctaLabel: "Other", items: null })] })
  const advance = stopClock()
  fireEvent.click(button(shown))
  change({ isActionInProgress: true })
  // Well past the two-second pause, so what keeps the progress label up is isActionInProgress and
  // not the timer.
  await advance(10_000)
  // The other card is disabled too, but it is still found under its plain label.
  expect([button(working).disabled, button("Other").disabled]).toEqual([true, true])
})

test("An action card reports its presentation once, and ends as a pill or as nothing", async () => {
  const events = recordAnalytics()
  const onActionCardDismiss = vi.fn<() => void>()
  const card = actionCard({ assistId: "a", dismissLabel: "Not now" })
  const { change, container } = await show({ actions: [card], onActionCardDismiss })
  // The new prefix stands for a remount of the same card; the list below still holds a single
  // presented event.
  change({ keyPrefix: "remounted" })
  fireEvent.click(button("Connect calendar"))
  fireEvent.click(button("Not now"))
  expect(onActionCardDismiss).toHaveBeenCalledExactlyOnceWith(card)
  expect(events).toEqual([
    ["thread.action_card.presented", { assist_id: "a" }],
    ["thread.action_card.completed", { assist_id: "a", cta_action: "connect_google_calendar" }],
    ["assist.succeeded", { assist_id: "a", assist_type: "action_card" }],
    ["thread.action_card.dismissed", { assist_id: "a" }],
  ])
  // Opens a second page beside the first. The change function used further down still belongs to
  // the first page, as does container.
  await show({ actions: [actionCard({ ctaAction: "Write to Ostrel Health", ctaLabel: "Write" })] })
  fireEvent.click(button("Write"))
  // The action is free text here and stays out of the event. With no assist id either, the payload
  // is empty and no success event follows.
  expect(events.at(-1)).toEqual(["thread.action_card.completed", {}])

  change({ actions: [{ ...card, status: "completed" }] })
  // A completed card shrinks to its title, without buttons.
  expect(container.textContent).toBe("Connect your calendar")
  change({ actions: [{ ...card, status: "dismissed" }] })
  expect(container.textContent).toBe("")
})

test("Without prompt cards, only the cards of a call are left out", async () => {
  const facts = {
    type: "context_card",
    title: "Ostrel",
    fields: [{ label: "Stage", value: "Pilot" }],
    chips: null,
  } as const
  // Two cards that belong to a call and one that doesn't, so the flag has something to remove and
  // something to leave.
  const actions = [companionCard(), liveSuggestion(), facts]
  const { container } = await show({ actions, promptCardContent: "Say this", promptCardsEnabled: false })
  // Nothing of "Say this" appears; the text is the title, label and value of the facts card run
  // together.
  expect(container.textContent).toBe("OstrelStagePilot")
})

test("A live suggestion hands its vote and its text to the host, and takes no follow-up while busy", async () => {
  const item = liveSuggestion()
  const [onVote, onMore] = [vi.fn<() => void>(), vi.fn<() => void>()]
  const { change, container } = await show({
    actions: [item],
    promptCardContent: "Offer the pilot",
    promptCardTimestamp: new Date(Date.now() - 300_000),
    liveCallSuggestionFeedback: new Map([[item.suggestionId, "up"]]),
    onLiveCallSuggestionFeedback: onVote,
    onLiveCallSuggestionTellMeMore: onMore,
  })
  // The timestamp lies 300,000 ms back, which reads as 5 minutes ago. The quoted words follow the
  // suggestion, after their speaker.
  expect(container.textContent).toMatch(/^Objection5 minutes agoOffer the pilotAda · “It costs too much”/)
  fireEvent.click(button("Good suggestion"))
  fireEvent.click(button("Bad suggestion"))
  fireEvent.click(button("Tell me more"))
  // The host's map says "up" and isn't updated between the clicks. Pressing the good thumb again
  // therefore withdraws the vote as undefined, and pressing the bad one asks for "down".
  expect(onVote.mock.calls).toEqual([
    [item, undefined],
    [item, "down"],
  ])
  // The follow-up carries the text that was shown, not just the action.
  expect(onMore).toHaveBeenCalledExactlyOnceWith(item, "Offer the pilot")
  change({ isDrillDownInProgress: true })
  expect(button("Tell me more").disabled).toBe(true)
})

test("A catch-up card thinks while blank, can be stopped while it streams, and is presented once it is whole", async () => {
  const events = recordAnalytics()
  const onCancelPromptCardStream = vi.fn<() => void>()
  const actions = [companionCard({ cardKind: "catch_up", attemptId: "try" })]
  const { change, container } = await show({ actions, onCancelPromptCardStream })
  // No content and no streaming flag gives the thinking card, whose text is the label of its kind.
  expect(screen.getByRole("status", { name: "Orvo is generating a response" }).textContent).toBe("Catch me up")

  change({ promptCardContent: "They", isPromptCardStreaming: true })
  fireEvent.click(button("Stop generating"))
  // Text has arrived, but while it streams nothing is reported yet.
  expect([onCancelPromptCardStream.mock.calls.length, events]).toEqual([1, []])

  const promptCardMetaMap = new Map([["card", { elapsedMinutes: 12, agendaItemText: "Pricing" }]])
  // The streaming flag isn't repeated, so it falls back to unset and the answer counts as whole.
  change({ promptCardContent: "They **agreed**", promptCardMetaMap })
  expect(container.textContent).toContain("They agreed12 minutes in · On: Pricing")
  // Both events come from the finished answer, in this order and once each.
  expect(events).toEqual([
    ["in_call_prompts.card_presented", { assist_id: "try" }],
    ["assist.succeeded", { assist_id: "try", assist_type: "quick_action", action: "catch_up" }],
  ])
})

test("A chip hands its label to the host, and reports neither that nor its value", async () => {
  const events = recordAnalytics()
  const onSelect = vi.fn<() => void>()
  await renderPage(
    <SuggestionChips assistId="c" chips={[{ label: "Yes, please", value: "yes" }]} onSelect={onSelect} />,
  )
  fireEvent.click(button("Yes, please"))
  // The host gets the visible label; the chip's value "yes" isn't passed on.
  expect(onSelect).toHaveBeenCalledExactlyOnceWith("Yes, please")
  // Showing, choosing and succeeding are three events tied together by the assist id, and none
  // holds the chip's wording.
  expect(events).toEqual([
    ["thread.chip.presented", { assist_id: "c" }],
    ["thread.chip.selected", { assist_id: "c" }],
    ["assist.succeeded", { assist_id: "c", assist_type: "suggestion_chip" }],
  ])
})
