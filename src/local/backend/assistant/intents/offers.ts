/*
 * Builds what intents attach to their replies: suggestion chips, connector suggestions and action
 * cards, plus ready replies for an unknown customer, a missing calendar and a missing meeting. The
 * builders draw a new random id on each call, so a card or set of chips should be built for each
 * reply and not kept in a constant.
 */
import { randomUUID } from "node:crypto"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type {
  ActionCardAction,
  ConnectorSuggestionAction,
  SuggestionChipAction,
} from "#web/api/actions/action-records.ts"
import { CONNECT_GOOGLE_CALENDAR_ACTION } from "#web/api/calendar/connect-calendar-action.ts"
import { knownAccounts } from "../knowledge/accounts.ts"
import type { Reply, Turn } from "../turns/turn.ts"

/**
 * `kind` decides whether the chips survive `inUsersStyle`: an "offer" is removed for users with
 * low initiative or if it is empty, while a "clarification" stays, since its question needs the
 * choices.
 */
const chipsOf = (kind: SuggestionChipAction["kind"], labels: ReadonlyArray<string>): SuggestionChipAction => ({
  type: "suggestion_chips",
  assistId: randomUUID(),
  chips: labels.map((label) => ({ label })),
  purpose: "reply",
  kind,
})

/** Suggestion chips for what the user might want next. Each label must be a prompt that an intent answers. */
export const chips = (...labels: ReadonlyArray<string | false | undefined>): SuggestionChipAction =>
  chipsOf(
    "offer",
    labels.flatMap((label) => label || []),
  )

export const STARTERS = [
  "Catch me up on today",
  "Prepare me for my next meeting",
  "Debrief my last call",
  "What's happening across my deals?",
]

/** Asks which customer is meant, with a chip for each. `prompt` repeats the request for the chosen customer. */
export const whichCustomer = (turn: Turn, prompt: (name: string) => string): Reply => {
  // The set merges accounts of the same name, whose chips would look identical.
  const names = new Set(knownAccounts(turn).map(({ name }) => name))
  if (names.size === 0)
    return { text: "I don't know any of your customers yet. I learn them from your calendar and your CRM." }
  // Shows six names at most, in the order of `knownAccounts`. With eight, the last two get no
  // chip.
  return {
    text: "Which customer do you mean?",
    actions: [chipsOf("clarification", [...names].slice(0, 6).map(prompt))],
  }
}

export const connectorSuggestion = (
  title: string,
  rows: ConnectorSuggestionAction["rows"],
): ConnectorSuggestionAction => ({
  type: "connector_suggestion",
  suggestionId: randomUUID(),
  kind: "recommend",
  family: null,
  title,
  rows,
  status: "pending",
})

/**
 * Callers can't pass the id, type or status; a new card always starts as pending.
 */
export const actionCard = (fields: Omit<ActionCardAction, "assistId" | "status" | "type">): ActionCardAction => ({
  type: "action_card",
  assistId: randomUUID(),
  status: "pending",
  ...fields,
})

/**
 * A function, unlike `NO_MEETING`, because its card needs its own id each time.
 */
export const needsCalendar = (): Reply => ({
  text: "I can't see your meetings yet, because no calendar is connected.",
  actions: [
    actionCard({
      icon: "material-symbols:calendar-today",
      title: "Connect your calendar",
      explanation: `${PRODUCT_NAME} reads your meetings, and changes nothing.`,
      items: [
        { icon: "material-symbols:schedule", text: "See your day at a glance" },
        { icon: "material-symbols:auto-awesome", text: "Get a brief before each call" },
      ],
      ctaLabel: "Connect calendar",
      ctaAction: CONNECT_GOOGLE_CALENDAR_ACTION,
      dismissLabel: "Not now",
    }),
  ],
})

/**
 * One object shared by all replies that use it, so copy it instead of changing it.
 */
export const NO_MEETING: Reply = { text: "I found no upcoming meeting for that on your calendar." }
