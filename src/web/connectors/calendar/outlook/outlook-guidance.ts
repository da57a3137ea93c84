/*
 * Decides what to tell the user about their organisation's approval of Outlook Calendar, as pure
 * functions over the OAuth status. toApprovalView reads the approval record alone, and
 * resolveApprovalGuidance combines it with the last denied attempt. The results are unions told
 * apart by `kind`, from which isApprovalGuidance picks the kinds that mean IT stands in the way.
 */
import type { MicrosoftDenialKind } from "#web/api/calendar/microsoft-denial.ts"
import type { MicrosoftConnectAttempt, MicrosoftOAuthStatus } from "#web/api/calendar/microsoft-oauth.ts"

export const OUTLOOK_APPROVAL_REQUIRED_TEXT = "Your organization requires IT approval for Outlook Calendar."
export const OUTLOOK_APPROVAL_BLOCKED_TEXT = "Your organization blocks this — talk to your IT team."
export const OUTLOOK_APPROVAL_REQUESTED_TEXT =
  "We've asked your IT team — you'll get an email when they approve. Then try again."

/**
 * requestedAt is null when the time of the request isn't known, as when the wait is read from a
 * denial and not from the approval record.
 */
type Waiting = { readonly kind: "waiting"; readonly requestedAt: string | null }

/** The organisation's IT team stands between the user and the calendar. */
export type ApprovalGuidance =
  | { readonly kind: "approval_required" | "blocked" }
  | { readonly kind: "request_approval"; readonly attemptState: string }
  | Waiting

export type OutlookGuidance = ApprovalGuidance | { readonly kind: "none" | "approved" | "failed" }

export const NO_GUIDANCE: OutlookGuidance = { kind: "none" }
export const FAILED_GUIDANCE: OutlookGuidance = { kind: "failed" }
export const APPROVAL_REQUIRED_GUIDANCE: ApprovalGuidance = { kind: "approval_required" }

export type ApprovalView = Waiting | { readonly kind: "blocked" } | { readonly kind: "none" | "approved" }

/**
 * Any state other than "requested", "declined" and "none" counts as approved; "confirmed" is one
 * such state.
 */
export const toApprovalView = ({ requestedAt, state }: MicrosoftOAuthStatus["approval"]): ApprovalView => {
  if (state === "requested") return { kind: "waiting", requestedAt }
  if (state === "declined") return { kind: "blocked" }
  return { kind: state === "none" ? "none" : "approved" }
}

export const isOrgApprovalDenial = (kind: MicrosoftDenialKind): boolean =>
  kind === "admin_required" || kind === "approval_unclear"

/**
 * The compiler doesn't check the list against the union. A kind added to ApprovalGuidance but not
 * here would count as no obstacle, and blockingOutlookGuidance would return null for it.
 */
export const isApprovalGuidance = (guidance: OutlookGuidance): guidance is ApprovalGuidance =>
  ["approval_required", "request_approval", "waiting", "blocked"].includes(guidance.kind)

/**
 * A live connection outranks the guidance: once connected, nothing blocks, even if an approval
 * state still says otherwise.
 */
export const blockingOutlookGuidance = (guidance: OutlookGuidance, isConnected: boolean): ApprovalGuidance | null =>
  !isConnected && isApprovalGuidance(guidance) ? guidance : null

/**
 * Needs both the phase and the denial, so a denied attempt that carries no details counts as no
 * denial.
 */
export const deniedAttemptOf = (attempt: MicrosoftConnectAttempt | null) =>
  attempt?.phase === "denied" && attempt.denial ? { state: attempt.state, denial: attempt.denial } : null

/**
 * The order of the checks is the rule. An unrelated denial comes first, then a request that is
 * waiting or declined, then an approval, and only then an organisation's denial of the attempt
 * itself.
 */
export const resolveApprovalGuidance = (
  status: Pick<MicrosoftOAuthStatus, "approval" | "attempt">,
): OutlookGuidance => {
  const denied = deniedAttemptOf(status.attempt)
  // Comes before the approval record, so a denial of kind "other" gives "failed" even while a
  // request is waiting.
  if (denied && !isOrgApprovalDenial(denied.denial.kind)) return FAILED_GUIDANCE
  const view = toApprovalView(status.approval)
  if (view.kind === "waiting" || view.kind === "blocked") return view
  // An approval outdates an earlier denial: with "confirmed" and an admin_required denial the
  // result is "none", and the user can simply connect again.
  if (view.kind === "approved" || !denied) return NO_GUIDANCE
  // The approval state is "none" here and the organisation refused. If the denial says that
  // approval was already requested, the user waits; otherwise they are asked to report a request
  // for this very attempt.
  return denied.denial.approvalRequested
    ? { kind: "waiting", requestedAt: null }
    : { kind: "request_approval", attemptState: denied.state }
}
