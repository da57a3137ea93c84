/*
 * Helpers for the card tests: finding and pressing buttons, and building stored actions. The
 * builders return complete, valid defaults, and those that take `fields` spread them last, so a
 * test names only what matters to it.
 */
import { randomUUID } from "node:crypto"
import { fireEvent, screen } from "@testing-library/react"
import { until } from "#testing/time.ts"
import type {
  ActionCardAction,
  ApprovalRequestAction,
  LiveCallSuggestionAction,
  MeetingCompanionCardAction,
} from "#web/api/actions/action-records.ts"

/**
 * Throws when no button or more than one matches, so calling it also asserts that the button is
 * there.
 */
export const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>("button", { name })
/**
 * Returns an empty list when there are no buttons, which makes it fit for checking absence. It
 * reads the visible text, not an `aria-label`.
 */
export const buttonLabels = () => screen.queryAllByRole("button").map(({ textContent }) => textContent)

export const pressWhenEnabled = async (name: string): Promise<void> => {
  // A missing button gives undefined, which isn't false, so this waits both for the button to
  // appear and for it to become enabled. A click on a disabled button would do nothing.
  await until(() => screen.queryByRole<HTMLButtonElement>("button", { name })?.disabled === false)
  fireEvent.click(button(name))
}

export const actionCard = (fields: Partial<ActionCardAction> = {}): ActionCardAction => ({
  type: "action_card",
  icon: "material-symbols:calendar-today",
  title: "Connect your calendar",
  explanation: "Orvo reads your meetings.",
  items: [{ icon: "material-symbols:schedule", text: "See your day" }],
  ctaLabel: "Connect calendar",
  ctaAction: "connect_google_calendar",
  dismissLabel: null,
  status: "pending",
  ...fields,
})

export const approvalRequest = (fields: Partial<ApprovalRequestAction> = {}): ApprovalRequestAction => ({
  type: "approval_request",
  kind: "connector",
  connector: "HubSpot",
  provider: "hubspot",
  action: "add a note",
  nativeName: null,
  argumentsPreview: { deal: "Ostrel Health" },
  preview: null,
  status: "pending",
  resolution: null,
  resolvedBy: null,
  decision: null,
  blockedReason: null,
  missingCapability: null,
  ...fields,
})

export const companionCard = (fields: Partial<MeetingCompanionCardAction> = {}): MeetingCompanionCardAction => ({
  type: "meeting_companion_card",
  cardId: "card",
  cardKind: "next_move",
  sourceTurnKey: null,
  drillDownEnabled: true,
  sourceLine: null,
  attemptId: null,
  ...fields,
})

/**
 * Takes no overrides, and each call has a new `suggestionId`, so two suggestions in one test don't
 * collide.
 */
export const liveSuggestion = (): LiveCallSuggestionAction => ({
  type: "live_call_suggestion",
  suggestionId: randomUUID(),
  category: "objection",
  quotedContext: "It costs too much",
  quotedSpeaker: "Ada",
  botSessionId: null,
})
