import type { DataSourceCatalogEntry } from "#web/api/connectors/data-source-catalog.ts"
import { approvalRenderState, formatRequestDate } from "../approval/approval-rules.ts"
import type { DataSourceStatus } from "../data-sources/data-source-status.ts"

export const approvalViewModel = (status: DataSourceStatus, approvalDenied: boolean) => {
  const isRequired = status.requiresOrganizationApproval || status.adminSetup !== null
  const gatedActive = (isRequired || approvalDenied) && !status.connected
  const renderState = approvalRenderState(status.orgApproval)
  const showGatedCard = gatedActive && renderState !== "approved"
  return {
    gatedActive,
    renderState,
    showGatedCard,
    hideHeaderConnect: showGatedCard && renderState === "none",
    requestedDate: formatRequestDate(status.orgApproval?.requestedAt),
  }
}

interface ConnectInputs {
  readonly entry: DataSourceCatalogEntry | undefined
  readonly isCatalogLoading: boolean
  readonly status: DataSourceStatus
  readonly instanceText: string
}

/** What a connection would be started with, and whether anything is still missing for that. */
export const connectPrerequisites = ({ entry, isCatalogLoading, status, instanceText }: ConnectInputs) => {
  const requiresInstance = entry?.requiresInstance ?? isCatalogLoading
  const instance = instanceText.trim().toLowerCase()
  const isKnownInstance = entry?.instanceOptions?.some(({ value }) => value === instance) ?? instance !== ""
  const lacksCredential =
    entry?.requiresOrganizationCredential === true && status.organizationCredential?.source !== "organization"
  return {
    requiresInstance,
    instance: requiresInstance ? instance : null,
    isMissing: (requiresInstance && !isKnownInstance) || lacksCredential,
  }
}

export const connectButtonLabel = (needsReauth: boolean, isConnecting: boolean): string =>
  `${needsReauth ? "Reconnect" : "Connect"}${isConnecting ? "ing…" : ""}`
