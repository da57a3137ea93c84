import type { DataSourceCatalogEntry } from "#web/api/connectors/data-source-catalog.ts"
import { approvalRenderState } from "../approval/approval-rules.ts"
import { CHAT_PROVIDER_DISPLAY } from "../chat/chat-display.ts"
import type { DataSourceStatus } from "../data-sources/data-source-status.ts"
import {
  connectActions,
  type ConnectorAccess,
  type ConnectorCardModel,
  type ConnectorCardState,
  type OpenDetail,
} from "./connector-card-model.ts"

export const connectionCardState = ({ connected, needsReauth }: DataSourceStatus): ConnectorCardState => {
  if (needsReauth) return "auth_failed"
  return connected ? "connected" : "not_connected"
}

const needsOrganization = (status: DataSourceStatus): boolean =>
  status.requiresOrganizationApproval || status.adminSetup !== null

type Entry = Pick<
  DataSourceCatalogEntry,
  "helperText" | "icon" | "name" | "provider" | "requiresInstance" | "requiresOrganizationCredential"
>

/** Its detail asks for something before the connection can start. */
const needsInput = (entry: Entry): boolean => Boolean(entry.requiresInstance || entry.requiresOrganizationCredential)

interface AccessFacts {
  readonly entry: Entry
  readonly status: DataSourceStatus
  readonly statusUnconfirmed: boolean
  readonly startConnect: () => void
  readonly openSetup: () => void
}

export const connectorCardAccess = (facts: AccessFacts): ConnectorAccess => {
  const { entry, openSetup, startConnect, status } = facts
  const { provider } = entry
  const state = connectionCardState(status)
  // An unconfirmed status assumes the strictest case, which is no ground for saying that an admin must act.
  const canBeGated = state !== "connected" && !facts.statusUnconfirmed

  if (canBeGated && entry.requiresOrganizationCredential && status.organizationCredential?.source === "missing") {
    return { kind: "gated", gate: { kind: "organization_credential", provider, onOpenSetup: openSetup } }
  }
  const isOrgPending = canBeGated && needsOrganization(status)
  const approval = approvalRenderState(status.orgApproval)
  if (isOrgPending && approval !== "approved") {
    return {
      kind: "gated",
      gate: {
        kind: "org_approval",
        provider,
        renderState: approval,
        requestedAt: status.orgApproval?.requestedAt ?? null,
        onConnect: entry.requiresInstance ? openSetup : startConnect,
        adminSetup: status.adminSetup,
      },
    }
  }
  const canConnect = (isOrgPending || !needsOrganization(status)) && !needsInput(entry)
  const lacksEditing = state === "connected" && status.missingCapabilities.includes("editing")
  return {
    kind: "direct",
    ...(isOrgPending && { approvedByAdmin: true }),
    ...(canConnect && connectActions(state, startConnect)),
    ...(lacksEditing && { capabilityAction: { label: "Enable editing", onEnable: startConnect } }),
  }
}

interface CardFacts extends Pick<AccessFacts, "entry" | "status" | "statusUnconfirmed"> {
  readonly isVerifying: boolean
  readonly slackWorkspaceInstalled: boolean
  readonly connect: (provider: string, name: string) => void
  readonly openDetail: OpenDetail
}

export const dataSourceCard = (facts: CardFacts): ConnectorCardModel => {
  const { entry, status, statusUnconfirmed } = facts
  const { helperText, icon, name, provider } = entry
  const state = connectionCardState(status)
  const openDetail = () => facts.openDetail(provider)
  const startConnect = () => facts.connect(provider, name)
  const hasDetail =
    state === "connected" ||
    needsOrganization(status) ||
    needsInput(entry) ||
    (provider === "slack" && facts.slackWorkspaceInstalled)
  return {
    id: `data-source-${provider}`,
    name,
    helperText,
    icon,
    state,
    access: connectorCardAccess({ entry, status, statusUnconfirmed, startConnect, openSetup: openDetail }),
    isVerifying: facts.isVerifying && state === "connected",
    verifyWarning: status.verifyOutcome === "transient_error",
    disabled: statusUnconfirmed,
    detailProvider: provider,
    ...(hasDetail && { onOpenDetail: openDetail }),
  }
}

interface SlackFacts {
  readonly isConnected: boolean
  readonly disabled: boolean
  readonly openDetail: OpenDetail
}

/** Keeps Slack's delivery settings within reach when the catalogue doesn't list it. */
export const slackFallbackCard = ({ disabled, isConnected, openDetail }: SlackFacts): ConnectorCardModel => ({
  ...CHAT_PROVIDER_DISPLAY.slack,
  id: "data-source-slack",
  helperText: "Connect Slack so Orvo can deliver answers and updates to your channels and DMs.",
  state: isConnected ? "connected" : "not_connected",
  access: { kind: "direct" },
  disabled,
  detailProvider: "slack",
  onOpenDetail: () => openDetail("slack"),
})
