import type { Schema } from "effect"
import type { MissingCapability } from "#web/api/actions/approval.ts"
import { type ConnectorProvider, connectorProviderLabel } from "#web/api/connectors/connector-provider.ts"
import { mayUseConnector } from "../knowledge/automation-run.ts"
import { accessTo } from "../knowledge/connector-access.ts"
import type { HeldCall, Reply, Turn } from "../turns/turn.ts"
import { connectorSuggestion } from "./offers.ts"

export interface ConnectorCall {
  readonly provider: ConnectorProvider
  readonly tool: string
  /** Completes "Orvo wants to …". */
  readonly action: string
  readonly args: Schema.JsonObject
  readonly run: HeldCall["run"]
}

/** A reply with an approval card. The held call continues once the user has decided. */
export const askApproval = (text: string, heldCall: HeldCall): Reply => {
  const { action, arguments: argumentsPreview, connector, kind, nativeName, preview, provider } = heldCall.call
  const undecided = { resolution: null, resolvedBy: null, decision: null, blockedReason: null, missingCapability: null }
  const about = {
    connector,
    action,
    nativeName,
    provider: kind === "connector" ? provider : null,
    argumentsPreview,
    kind,
    preview,
  }
  return { text, heldCall, actions: [{ type: "approval_request", status: "pending", ...about, ...undecided }] }
}

export const lacksPermission = (
  { action, connector }: { readonly action: string; readonly connector: string },
  { key }: MissingCapability,
): string => `I can't ${action} until you enable ${key} in Settings → Connectors → ${connector}.`

/** Applies the user's policy for a connector's tool: runs it immediately, asks for approval, or refuses. */
export const withPermission = (turn: Turn, { action, args, provider, run, tool }: ConnectorCall): Reply => {
  const connector = connectorProviderLabel(provider)
  const access = accessTo(turn.world, turn.person, provider, tool)
  if (!access) {
    return {
      text: `I can't ${action} until it is connected.`,
      unmet: { provider },
      actions: [connectorSuggestion(`Connect ${connector}`, [{ provider, reason: `Lets me ${action}` }])],
    }
  }
  if (!mayUseConnector(turn, provider)) {
    return { unmet: { provider }, text: `I can't ${action}: ${connector} is not among this automation's connectors.` }
  }
  if (access.policy === "off") {
    return {
      unmet: { provider, tool },
      text: `I can't ${action}: that tool is turned off in Settings → Connectors → ${connector}.`,
    }
  }
  if (access.policy === "always_allow") {
    const { missingCapability } = access
    if (!missingCapability) return run(turn)
    return { unmet: { provider, tool }, text: lacksPermission({ action, connector }, missingCapability) }
  }
  const call = {
    connector,
    action,
    provider,
    nativeName: tool,
    group: access.group,
    arguments: args,
    kind: "connector",
    preview: null,
  } as const
  return askApproval("I need your go-ahead for this.", { call, run })
}
