// @vitest-environment happy-dom
import { fireEvent, screen, within } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { beginCall } from "#local/backend/companion/companion.fixture.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { testRegistry } from "#testing/atoms.tsx"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { FEEDBACK_CACHE_LIMIT, feedbackScoreCacheAtom, rememberFeedbackScore } from "./feedback-score-cache.ts"
import { SuggestionList } from "./suggestion-list.tsx"
import { IMPRESSION_MEMORY_LIMIT, rememberImpression } from "./use-suggestion-impressions.ts"
import { useWhisperFeedback } from "./use-whisper-feedback.ts"
import { useWhisperSuggestions } from "./use-whisper-suggestions.ts"
import { useWhisperDetections } from "./whisper-session.ts"

/**
 * Said by the other side in these tests; the local backend answers it with a suggestion of the
 * "Question" kind.
 */
const QUESTION = "Where is the data kept?"

interface TabProps {
  readonly botSessionId: string
  readonly isActive?: boolean
  readonly onError: (message: string) => void
  readonly isVisible: boolean
}

/**
 * Wires the real hooks to the list as a view would, so the tests run through streams, saves and
 * caches instead of hand-made props.
 */
const Tab = ({ botSessionId, isActive = true, isVisible, onError }: TabProps) => {
  const { dismissSuggestion, ...lists } = useWhisperSuggestions({ botSessionId, onError })
  const { feedbackByEntity, submitFeedback } = useWhisperFeedback({ botSessionId, onError })
  const { detections } = useWhisperDetections(botSessionId)
  const props = { ...lists, botSessionId, detections, feedbackByEntity }
  return (
    <SuggestionList
      {...props}
      isActive={isActive}
      whisperTabActive={isVisible}
      onDismiss={dismissSuggestion}
      onFeedback={submitFeedback}
    />
  )
}

/**
 * Opens one view per name, all on the same call and backend. `asCards` sets the flag that picks
 * between the two lists.
 */
const openTabs = async (names: ReadonlyArray<string>, { asCards = true, isVisible = true } = {}) => {
  const backend = await connectToLocalBackend()
  const begun = beginCall(backend.world)
  const onError = vi.fn<(message: string) => void>()
  // The name is the key, so a rerender with fewer names unmounts just those views and keeps the
  // others with their state.
  const tabs = (shown: ReadonlyArray<string>, visible = isVisible) =>
    shown.map((name) => <Tab key={name} botSessionId={begun.call.id} onError={onError} isVisible={visible} />)
  const app = await renderApp(tabs(names), { backend, flags: { on_call_actions_enabled: asCards } })
  // This text needs a live call that has loaded and has no cards, so nothing is said before the
  // views are ready.
  await screen.findAllByText("Listening for key moments…")
  // Resolves to one item per view that lists the suggestion. The anchored name leaves out the
  // pending card, whose name starts with "Pending: ".
  const suggest = () => {
    begun.say("Ada", QUESTION)
    return screen.findAllByRole("listitem", { name: /^Question: / })
  }
  return { ...app, ...begun, tabs, onError, suggest, stored: backend.world.companion.of(begun.call.id) }
}

const click = (card: HTMLElement, name: string) => fireEvent.click(within(card).getByRole("button", { name }))
/**
 * The labels of the pressed buttons in document order, over all views. Cards that are leaving are
 * hidden from role queries and don't count.
 */
const pressed = () =>
  screen.queryAllByRole("button", { pressed: true }).map((button) => button.getAttribute("aria-label"))

test("a detection is pending until its suggestion takes its place", async () => {
  const { say, world } = await openTabs(["panel"])
  // Holds back the backend's delayed work, so the detection stays pending until the test runs that
  // work by hand.
  const after = vi.spyOn(world, "after").mockReturnValue(() => {})
  say("Ada", QUESTION)
  within(await screen.findByRole("listitem", { name: `Pending: ${QUESTION}` })).getByRole("status", {
    name: "Orvo is thinking",
  })

  for (const [, suggest] of after.mock.calls) suggest()
  const card = await screen.findByRole("listitem", { name: /^Question: / })
  expect(card.textContent).toContain(`Ada · “${QUESTION}”`)
  // The pending card may still be fading here, but it is `aria-hidden`, so the role query finds
  // the suggestion alone.
  expect(screen.getAllByRole("listitem")).toEqual([card])
  // Counts the elements themselves, hidden ones included, and so waits until the faded card is
  // really dropped.
  await until(() => document.querySelectorAll("li").length === 1)
})

test.each([true, false])(
  "after the call, no suggestion is shown as pending any more (as cards: %s)",
  async (asCards) => {
    const { call, onError, rerender, say, world } = await openTabs(["panel"], { asCards })
    // With the delayed work held back no suggestion arrives, so only the end of the call can empty
    // the list.
    vi.spyOn(world, "after").mockReturnValue(() => {})
    say("Ada", QUESTION)
    await screen.findByRole("listitem", { name: `Pending: ${QUESTION}` })
    rerender(<Tab key="panel" botSessionId={call.id} isActive={false} isVisible onError={onError} />)
    // This notice is drawn only when there are no cards at all, which proves that the pending one
    // is gone.
    expect(await screen.findByText("No suggestions yet.")).toBeDefined()
  },
)

test("views share one connection, which a closing view leaves open", async () => {
  const { controls, rerender, suggest, tabs } = await openTabs(["old", "new"])
  rerender(tabs(["new"]))
  expect(await suggest()).toHaveLength(1)
  // Counts requests over the whole test: neither the second view nor the closing of the first has
  // opened another stream.
  expect(controls.requestsTo(/\/events$/)).toHaveLength(1)
})

test("thumbs show at once in every view, are saved in click order, and roll back on failure", async () => {
  const events = recordAnalytics()
  const { controls, onError, stored, suggest } = await openTabs(["panel", "thread"])
  // Both items are the same suggestion, one in each view.
  const [one, other] = await suggest()
  const scores = () => [...stored.feedback.values()].map(({ score }) => score).join()

  // Slows a save down, so that writes which didn't wait for one another could land in the wrong
  // order.
  controls.addFault({ path: /\/feedback$/, delayMs: 80 })
  click(one!, "Good suggestion")
  click(other!, "Bad suggestion")
  // Checked without waiting: the later click already shows in both views while the saves are still
  // under way.
  expect(pressed()).toEqual(["Bad suggestion", "Bad suggestion"])
  await until(() => scores() === "thumbs_down")

  controls.addFault({
    path: /\/feedback$/,
    refuse: { status: 500, body: { _tag: "FeedbackFailed", message: "Not saved" } },
  })
  click(one!, "Good suggestion")
  await until(() => onError.mock.calls.length > 0)
  // The refused "Good suggestion" leaves no trace: both views and the store are back at the last
  // saved score.
  expect([onError.mock.calls, pressed(), scores()]).toEqual([
    [["Not saved"]],
    ["Bad suggestion", "Bad suggestion"],
    "thumbs_down",
  ])

  // This thumb is pressed already, so the click takes it back, and the stored feedback ends up
  // empty.
  click(one!, "Bad suggestion")
  await until(() => scores() === "")
  expect(pressed()).toEqual([])
  // Four clicks were made, but three submissions are reported.
  expect(events.filter(([name]) => name === "whisper.suggestion.feedback_submitted")).toHaveLength(3)
})

test.each([
  ["saved", false],
  ["refused", true],
])(
  "in the older list a thumb can't be taken back, and a %s dismissal moves the card and keeps the focus in the list",
  async (_, isRefused) => {
    const { controls, onError, stored, suggest } = await openTabs(["panel"], { asCards: false })
    const [card] = await suggest()
    click(card!, "Good suggestion")
    // The second click would clear the thumb in the card list; here the empty value is dropped
    // before it reaches the handler.
    click(card!, "Good suggestion")
    expect(pressed()).toEqual(["Good suggestion"])

    if (isRefused) controls.addFault({ path: /dismiss$/, drop: true })
    // The focus has to be inside the card, since the stack passes it on only from a card that is
    // leaving.
    within(card!).getByRole("button", { name: "Dismiss suggestion" }).focus()
    click(card!, "Dismiss suggestion")
    // No other card is left to take the focus, so it falls to the list itself.
    expect(document.activeElement).toBe(screen.getByRole("list", { name: "Whisper suggestions" }))
    await until(() => (isRefused ? onError.mock.calls.length > 0 : [...stored.suggestions.values()][0]!.dismissed))
    // Holds for the refused dismissal as well: the card isn't put back among the open ones. The
    // dismissed section is still closed, so no item shows.
    expect(screen.queryByRole("listitem")).toBeNull()
    fireEvent.click(screen.getByRole("button", { name: "View Dismissed" }))
    within(screen.getByRole("listitem")).getByText("Resolved")
  },
)

test("a suggestion is presented once however many views list it, and surfaced when its tab is opened", async () => {
  const events = recordAnalytics()
  const { rerender, suggest, tabs } = await openTabs(["one", "two"], { isVisible: false })
  await suggest()
  await until(() => events.length > 0)
  // Two views list the suggestion, yet the match on the whole array allows a single event.
  expect(events).toMatchObject([["whisper.suggestion.presented", { whisperTabActive: false }]])
  rerender(tabs(["one", "two"], true))
  // The same `assist_id` ties the surfacing to the earlier presentation, and again two views give
  // one event.
  expect(events.slice(1)).toMatchObject([["whisper.suggestion.surfaced", { assist_id: events[0]![1]!["assist_id"] }]])
})

test("the feedback cache drops the key written longest ago, and the impression memory the oldest id not shown", () => {
  const registry = testRegistry()
  const keys = Array.from({ length: FEEDBACK_CACHE_LIMIT }, (_, index) => `${index}`)
  // Writing "0" again moves it to the end, so the 513th key, "new", pushes out "1" and not "0".
  for (const key of [...keys, "0", "new"]) rememberFeedbackScore(registry, key, "thumbs_up")
  expect(keys.filter((key) => !registry.get(feedbackScoreCacheAtom).has(key))).toEqual(["1"])

  const ids = Array.from({ length: IMPRESSION_MEMORY_LIMIT }, (_, index) => `${index}`)
  const memory = new Set(ids)
  // The memory is full and "0" is its oldest id, but it is passed as shown, so "1" has to go
  // instead.
  rememberImpression(memory, "new", new Set(["0", "new"]))
  expect(ids.filter((id) => !memory.has(id))).toEqual(["1"])
})
