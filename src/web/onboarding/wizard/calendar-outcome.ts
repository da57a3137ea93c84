/*
 * Turns the facts about the calendar into what the last wizard step shows. The facts and the
 * page's history first give an outcome of the OAuth flow, and the outcome with the same facts then
 * gives the card's view. In both, the first case that holds wins, so the order of the checks is
 * the rule.
 */
import {
  type ApprovalGuidance,
  blockingOutlookGuidance,
  type OutlookGuidance,
} from "#web/connectors/calendar/outlook/outlook-guidance.ts"

export type CalendarOAuthOutcome = "success" | "blocked" | "provider_error" | "user_cancel"

export interface CalendarFacts {
  readonly isConnected: boolean
  readonly isInitialLoading: boolean
  readonly outlookGuidance: OutlookGuidance
  readonly error: string | null
}

/** The outcome of the calendar's OAuth flow that this page returns from; null when it doesn't return from one. */
export const calendarOAuthOutcome = (
  isOAuthReturn: boolean,
  hasFinishedRoundTrip: boolean,
  { error, isConnected, isInitialLoading, outlookGuidance }: CalendarFacts,
): CalendarOAuthOutcome | null => {
  // While the first load runs, a missing connection proves nothing and would read as user_cancel.
  if (!isOAuthReturn || isInitialLoading) return null
  // A connection alone may be older than this flow, so the finished round trip is needed too.
  if (hasFinishedRoundTrip && isConnected) return "success"
  if (blockingOutlookGuidance(outlookGuidance, isConnected)) return "blocked"
  return outlookGuidance.kind === "failed" || error !== null ? "provider_error" : "user_cancel"
}

export type ConnectCardView =
  | { readonly kind: "connected" | "bare" | "provider_error" }
  | { readonly kind: "guidance"; readonly guidance: ApprovalGuidance }

export const connectCardView = (
  outcome: CalendarOAuthOutcome | null,
  { error, isConnected, outlookGuidance }: Omit<CalendarFacts, "isInitialLoading">,
): ConnectCardView => {
  // An existing connection outranks a leftover error or refusal.
  if (isConnected || outcome === "success") return { kind: "connected" }
  // An attempt can also fail before it leaves this page.
  if (outcome === "provider_error" || error !== null) return { kind: "provider_error" }
  const guidance = blockingOutlookGuidance(outlookGuidance, isConnected)
  return guidance ? { kind: "guidance", guidance } : { kind: "bare" }
}
