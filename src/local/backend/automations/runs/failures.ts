import type { AutomationRunFailureCode, RunRetryCard } from "#web/api/automations/automation-run.ts"
import { type ConnectorProvider, connectorProviderLabel } from "#web/api/connectors/connector-provider.ts"
import { mcpToolName } from "../../assistant/knowledge/connector-access.ts"
import type { TurnEnding } from "../../assistant/turns/generate-reply.ts"
import type { Message } from "../../threads/thread-store.ts"
import type { World } from "../../world.ts"

export interface FailurePost {
  /** The retry card derives some failure codes from this title. */
  readonly title: string
  /** Appended to a sentence that names the automation and the meeting. */
  readonly reason: string
  readonly card: RunRetryCard
}

export interface Failure {
  readonly failureCode: AutomationRunFailureCode
  /** The run pages parse the name of the connector or the tool from this text. */
  readonly summary: string
  /** Absent if the user can't do anything about the failure. */
  readonly post?: FailurePost
}

const RETRY = { kind: "retry" } as const

export const STOPPED: Failure = { failureCode: "stopped", summary: "stopped" }

export const SUBJECT_GONE: Failure = { failureCode: "subject_not_identified", summary: "subject not identified" }

export const TIMED_OUT: Failure = {
  failureCode: "generation_failed",
  summary: "ran out of time",
  post: { title: "Ran out of time", reason: "It took too long.", card: RETRY },
}

export const connectorMissing = (connector: ConnectorProvider): Failure => {
  const label = connectorProviderLabel(connector)
  return {
    failureCode: "connector_missing",
    summary: `connector missing: ${connector}`,
    post: {
      title: `${label} is needed`,
      reason: `It needs ${label} to be connected, and switched on for this automation.`,
      card: { kind: "reconnect", connector },
    },
  }
}

const needsApproval = (provider: ConnectorProvider, toolName: string): Failure => {
  const tool = mcpToolName(provider, toolName)
  const place = `Settings → Connectors → ${connectorProviderLabel(provider)}`
  const reason = `It may not use “${toolName.replaceAll("_", " ")}” without you. Allow that tool in ${place}, then retry.`
  return {
    failureCode: "needs_approval",
    summary: `needs approval: ${tool}`,
    post: { title: "Needs approval", reason, card: { ...RETRY, tool } },
  }
}

const needsAnswer = (question: string): Failure => ({
  failureCode: "skill_needs_input",
  summary: `needs an answer: ${question}`,
  post: { title: "Needs an answer", reason: `It asked: “${question}”`, card: RETRY },
})

const notCarriedOut = (remark: string): Failure => ({
  failureCode: "generation_failed",
  summary: "couldn't carry out the instructions",
  post: { title: "Couldn't finish", reason: `It answered: “${remark.split("\n", 1)[0]}”`, card: RETRY },
})

const asksBack = ({ actions }: Message) =>
  actions?.some(
    (action) =>
      action.type === "question_sequence" ||
      action.type === "approval_request" ||
      (action.type === "suggestion_chips" && action.kind === "clarification"),
  )

/** Null if the turn did the work. A reply that only explains why it couldn't, or asks a question, is a failure too. */
export const failureOfTurn = (world: World, ending: TurnEnding): Failure | null => {
  if (ending.outcome === "canceled") return STOPPED
  if (ending.outcome === "failed") {
    const post = { title: "Couldn't finish", reason: ending.reason, card: RETRY }
    return { failureCode: "attempts_exhausted", summary: ending.reason, post }
  }
  const { isRemark, message, unmet } = ending
  if (unmet) return unmet.tool ? needsApproval(unmet.provider, unmet.tool) : connectorMissing(unmet.provider)
  const held = world.assistant.checkpoints.get(message.id)?.call
  if (held?.kind === "connector") return needsApproval(held.provider as ConnectorProvider, held.nativeName)
  if (asksBack(message)) return needsAnswer(message.content)
  return isRemark ? notCarriedOut(message.content) : null
}
