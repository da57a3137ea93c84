/*
 * Derives the retry card's status text, its button state and an analytics code from the stored
 * action and a few facts that the card gathers. The functions are pure, so the card calls them on
 * each render and keeps no copy of the results.
 */
import type { RunRetryCardReconnect, RunRetryCardRetry } from "#web/api/actions/action-records.ts"
import type { AutomationRunFailureCode } from "#web/api/automations/automation-run.ts"

export type RunRetryAction = RunRetryCardReconnect | RunRetryCardRetry

/**
 * A stored dismissal wins over a local retry. Otherwise `retried` shows "Retried" even while the
 * stored status is still pending.
 */
export const runRetryStatusText = ({ status }: RunRetryAction, retried: boolean): string => {
  if (status === "dismissed") return "Dismissed"
  return status === "completed" || retried ? "Retried" : "Waiting on you"
}

export interface RunRetryFacts {
  readonly connected: boolean
  readonly statusUnconfirmed: boolean
  readonly reconnectPending: boolean
  readonly retried: boolean
  readonly inFlight: boolean
  /** The card knows its run, and the stored message that it is in. */
  readonly hasIdentity: boolean
}

export const runRetryButtonState = ({ kind, status }: RunRetryAction, facts: RunRetryFacts) => {
  const { connected, hasIdentity, inFlight, reconnectPending, retried, statusUnconfirmed } = facts
  // Stays true after the connector is connected until the pending flag is cleared, so the button
  // doesn't briefly turn into a plain retry before the automatic one starts.
  const reconnecting = kind === "reconnect" && (!connected || reconnectPending)
  const disabled = status !== "pending" || retried || inFlight || !hasIdentity || (reconnecting && statusUnconfirmed)
  return { reconnecting, disabled }
}

/**
 * The keys must equal the card titles exactly, as the lookup neither trims nor ignores case. A
 * reworded title silently loses its code.
 */
const FAILURE_CODES_BY_TITLE = new Map<string, AutomationRunFailureCode>([
  ["Template missing", "template_missing"],
  ["Needs an answer", "skill_needs_input"],
  ["Ran out of time", "generation_failed"],
  ["Couldn't finish", "attempts_exhausted"],
])

/** For analytics. The card doesn't carry the code, so it is inferred from what the card shows. */
export const runRetryFailureCode = (card: RunRetryAction): AutomationRunFailureCode | undefined => {
  if (card.kind === "reconnect") return "connector_missing"
  return card.tool ? "needs_approval" : FAILURE_CODES_BY_TITLE.get(card.title)
}
