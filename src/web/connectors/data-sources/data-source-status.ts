/*
 * Defines a data source's status as the views use it, and the cached query that reads the
 * statuses. `toDataSourceStatus` combines a backend `ProviderStatus` with a verification result
 * and replaces absent fields by explicit defaults, so that readers needn't tell undefined from
 * null. `DISCONNECTED_DATA_SOURCE_STATUS` has the same shape and stands in where there is no
 * status to convert.
 */
import { Schema } from "effect"
import { CapabilityKey } from "#web/api/actions/approval.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { DataSourcesGroup } from "#web/api/connectors/data-sources-group.ts"
import type { OrgApprovalState } from "#web/api/connectors/org-approval.ts"
import type {
  OrganizationCredentialSource,
  ProviderStatus,
  VerifyOutcome,
} from "#web/api/connectors/provider-status.ts"

/**
 * Writes that change a status pass this same key, as those in `organization-actions.ts` do, and
 * the query is then read again. A write without it would leave the old answer in place until a
 * focus, a refresh or the end of its time to live.
 */
export const DATA_SOURCE_CONNECTIONS_KEYS = ["data-source-connections"] as const

export const dataSourceStatusAtom = ApiClient.query(DataSourcesGroup, "getDataSourceStatus", {
  reactivityKeys: DATA_SOURCE_CONNECTIONS_KEYS,
  rereadOnFocus: true, // An admin may also have approved a connector meanwhile.
  timeToLive: "1 minute",
})

export interface OrgApproval {
  readonly state: OrgApprovalState
  /**
   * Null also stands for a date that the backend left out; the same goes for `approvedAt`.
   */
  readonly requestedAt: string | null
  readonly approvedAt: string | null
}

export interface OrganizationCredentialStatus {
  readonly source: OrganizationCredentialSource
  readonly redirectUri: string | null
  readonly setAt: string | null
  readonly setByMe: boolean
  readonly clearedAt: string | null
  readonly clearedByMe: boolean
  /** Absent counts as true. */
  readonly canManage?: boolean
}

/** `ProviderStatus` with every field present. */
export interface DataSourceStatus {
  readonly connected: boolean
  readonly grantedScopes: ReadonlyArray<string>
  readonly needsReauth: boolean
  readonly missingCapabilities: ReadonlyArray<CapabilityKey>
  readonly requiresOrganizationApproval: boolean
  readonly organizationApprovalAvailable: boolean
  readonly readOnly: boolean
  readonly documentType: boolean
  readonly orgApproval: OrgApproval | null
  readonly organizationCredential: OrganizationCredentialStatus | null
  readonly adminSetup: NonNullable<ProviderStatus["adminSetup"]> | null
  /** What this view's own verification found. */
  readonly verifyOutcome: VerifyOutcome | null
}

/**
 * For a provider whose status isn't known. It assumes the strictest case, so that nothing offers a direct connection.
 * Don't show that as a fact: check `statusUnconfirmed` before saying that approval is needed.
 */
export const DISCONNECTED_DATA_SOURCE_STATUS: DataSourceStatus = {
  connected: false,
  grantedScopes: [],
  needsReauth: false,
  missingCapabilities: [],
  requiresOrganizationApproval: true,
  organizationApprovalAvailable: true,
  readOnly: false,
  documentType: false,
  orgApproval: null,
  organizationCredential: null,
  adminSetup: null,
  verifyOutcome: null,
}

/**
 * Filters out capabilities that this build doesn't know. If the backend sends `editing` and a
 * newer key, only `editing` stays in `missingCapabilities`.
 */
export const isKnownCapability = Schema.is(CapabilityKey)

/**
 * Spread before the backend's own fields, so it fills only those left out. A credential that comes
 * with just `source` and `redirectUri` gets null dates and false for both `setByMe` and
 * `clearedByMe`.
 */
const NEVER_CHANGED = { setAt: null, setByMe: false, clearedAt: null, clearedByMe: false }

/**
 * The verification result is passed in separately because it isn't part of the provider's answer;
 * null means that there is none to show.
 */
export const toDataSourceStatus = (
  { orgApproval, organizationCredential, ...status }: ProviderStatus,
  verifyOutcome: VerifyOutcome | null,
): DataSourceStatus => ({
  connected: status.connected,
  grantedScopes: status.grantedScopes,
  needsReauth: status.needsReauth,
  requiresOrganizationApproval: status.requiresOrganizationApproval,
  organizationApprovalAvailable: status.organizationApprovalAvailable,
  readOnly: status.readOnly,
  missingCapabilities: status.missingCapabilities?.filter((key) => isKnownCapability(key)) ?? [],
  documentType: status.documentType ?? false,
  orgApproval: orgApproval ? { requestedAt: null, approvedAt: null, ...orgApproval } : null,
  organizationCredential: organizationCredential ? { ...NEVER_CHANGED, ...organizationCredential } : null,
  adminSetup: status.adminSetup ?? null,
  verifyOutcome,
})
