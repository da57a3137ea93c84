/*
 * Decides what an approval card says and which choices it offers, as pure functions of the request
 * and, once a decision was sent, of the backend's answer. The headline and the choices serve a
 * request that is still open. Afterwards one line replaces them, taken from the record if it has
 * an outcome, else from the answer, else from the bare status. Record and answer share the same
 * outcome fields, so both run through the same wording, which splits by native and connector
 * requests.
 */
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { ApprovalRequestAction } from "#web/api/actions/action-records.ts"
import type { ApprovalDecision } from "#web/api/actions/approval.ts"
import type { ApprovalDecisionResult } from "#web/api/threads/approval-decision.ts"
import { revealHiddenCharacters } from "./reveal-hidden-characters.ts"

/** What the backend answered to a decision; "stale" when it no longer holds the paused call. */
export type ApprovalOutcome =
  | ({ readonly kind: "resolved" } & Pick<
      ApprovalDecisionResult,
      "decision" | "resolution" | "blockedReason" | "missingCapability"
    >)
  | { readonly kind: "stale" }

interface ApprovalChoice {
  readonly decision: ApprovalDecision
  readonly label: string
}

export const CONNECTOR_APPROVAL_CHOICES: ReadonlyArray<ApprovalChoice> = [
  { decision: "always_allow", label: "Always allow" },
  { decision: "allow_once", label: "Allow once" },
  { decision: "skip", label: "Skip" },
]

/**
 * "Save" sends allow_once, so a native request offers no lasting permission.
 */
export const NATIVE_APPROVAL_CHOICES: ReadonlyArray<ApprovalChoice> = [
  { decision: "allow_once", label: "Save" },
  { decision: "skip", label: "Don't save" },
]

/** A change that can't be shown can only be declined. */
export const approvalChoices = ({ kind, preview }: ApprovalRequestAction): ReadonlyArray<ApprovalChoice> =>
  kind === "connector"
    ? CONNECTOR_APPROVAL_CHOICES
    : NATIVE_APPROVAL_CHOICES.filter(({ decision }) => preview !== null || decision === "skip")

/** The phrase of a tool with a name of its own already says where it acts. */
export const approvalHeadline = ({ action, connector, kind, nativeName }: ApprovalRequestAction): string => {
  const phrase = kind === "connector" && nativeName === null ? `${action} in ${connector}` : action
  // The escaping runs on the finished phrase, so it covers the connector's name as well as the
  // action.
  return `${PRODUCT_NAME} wants to ${revealHiddenCharacters(phrase)}`
}

/**
 * The fields that a request and an answer have in common, which lets either one be put into words.
 */
type Resolved = Pick<ApprovalRequestAction, "decision" | "resolution" | "blockedReason" | "missingCapability">

/**
 * Whatever isn't "run" reads as not saved, a null resolution included.
 */
export const nativeOutcomeText = ({ resolution }: Resolved): string =>
  resolution === "run" ? "Save confirmed" : "Not saved"

/**
 * The order matters: skip and run are settled first, so the lines below describe only calls that
 * were blocked.
 */
export const connectorOutcomeText = (outcome: Resolved, connector: string): string => {
  const { blockedReason, decision, missingCapability, resolution } = outcome
  if (resolution === "skip") return "Skipped"
  // Only allow_once is told apart; a run with another decision, or none, reads "Always allowed".
  if (resolution === "run") return decision === "allow_once" ? "Allowed once" : "Always allowed"
  const settings = `Settings → Connectors → ${connector}`
  if (blockedReason === "policy_off") return `Not run: blocked in ${settings}`
  // Catches policy_absent and a null reason, for which there is no setting to point to.
  if (blockedReason !== "capability_missing") return "Not run: blocked"
  // With the key "editing" this gives "its editing permission, which you have not granted yet";
  // without a capability, "a permission you have not granted yet".
  const permission = missingCapability ? `its ${missingCapability.key} permission, which` : "a permission"
  return `Not run: ${connector} needs ${permission} you have not granted yet. Enable it in ${settings}`
}

const outcomeText = ({ connector, kind }: ApprovalRequestAction, outcome: Resolved): string =>
  kind === "native" ? nativeOutcomeText(outcome) : connectorOutcomeText(outcome, connector)

/**
 * Null also for a completed request without a resolution, so that the caller can go on to the
 * answer or to "Answered".
 */
export const recordedOutcomeText = (request: ApprovalRequestAction): string | null => {
  if (request.status !== "completed" || request.resolution === null) return null
  // The request is passed twice: once for its kind and connector, once as the outcome.
  return (request.resolvedBy === "policy_change" ? "Your settings changed. " : "") + outcomeText(request, request)
}

/** The line that replaces the buttons. Null while the request waits for a decision. */
export const approvalOutcomeLine = (request: ApprovalRequestAction, outcome?: ApprovalOutcome): string | null => {
  const recorded = recordedOutcomeText(request)
  if (recorded !== null) return recorded
  // Stands before the check for "dismissed": a request that the user skipped may have that status
  // too, and must read "Skipped" instead of blaming a new message.
  if (outcome) return outcome.kind === "stale" ? "This prompt is no longer pending" : outcomeText(request, outcome)
  if (request.status === "dismissed")
    return `${request.kind === "native" ? "Not saved" : "Not run"}: you sent a new message`
  return request.status === "completed" ? "Answered" : null
}
