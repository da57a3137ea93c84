/*
 * Declares the routes through which a signed-in user connects, inspects, configures and
 * disconnects data sources; it holds schemas and paths only, no handlers. A connection takes two
 * calls, initiate and then complete, while the status, catalog, reconcile and event stream routes
 * span connectors and so take no provider parameter. The constants before the class bundle the
 * path parameters, errors and bodies that several routes share, so an edit to one changes the
 * contract of every route that spreads it.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { EmptyResponse } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import { PathText } from "../common/fields.ts"
import { taggedEventStream, withSseEvents } from "../streams/event-stream.ts"
import { InsufficientRole, RoleCheckFailed } from "../team/membership-errors.ts"
import {
  ConnectionFailed,
  ConnectionRejected,
  InvalidToolPolicy,
  NotConnected,
  OrganizationCredentialMissing,
  OrganizationCredentialUnsupported,
  OrgApprovalUnavailable,
  ProviderUnavailable,
  UnknownProvider,
} from "./connection-errors.ts"
import { DataSourceCatalog } from "./data-source-catalog.ts"
import {
  ConnectCompleteInput,
  ConnectCompleteResult,
  ConnectInitiateInput,
  ConnectInitiateResult,
} from "./data-source-connect.ts"
import {
  DataSourceEvent,
  DataSourceToolList,
  EffectivePolicyList,
  PolicySection,
  ToolPolicyInput,
} from "./data-source-tools.ts"
import { ApprovalLink } from "./org-approval.ts"
import { OrganizationCredentialInput } from "./organization-credential.ts"
import { DataSourceStatusList, DataSourceVerificationList } from "./provider-status.ts"

/** Plain text, because only the backend knows which connectors exist. */
const params = { provider: PathText }
/**
 * The base that the wider lists spread. Completing a connection and disconnecting name their
 * errors separately, so an addition here doesn't reach those two routes.
 */
const connectorErrors = [UnknownProvider, ConnectionFailed, ProviderUnavailable] as const
/**
 * Shared by reading the approval link and marking the approval as requested.
 */
const approvalErrors = [...connectorErrors, OrgApprovalUnavailable] as const
/**
 * Tools are read and configured on an existing connection, hence NotConnected on top of the base.
 */
const toolErrors = [...connectorErrors, NotConnected] as const

/**
 * Setting and clearing the credential differ only in the payload: the POST adds one, the DELETE
 * takes this object as it is. Both can fail on the caller's role, or on the check of that role.
 */
const credentialChange = {
  params,
  success: EmptyResponse,
  error: [...connectorErrors, OrganizationCredentialUnsupported, InsufficientRole, RoleCheckFailed],
} as const

/**
 * Leaves out the path parameters, because each of the two routes adds its own second one, a tool
 * name or a section.
 */
const policyChange = {
  payload: ToolPolicyInput,
  success: EmptyResponse,
  error: [...toolErrors, InvalidToolPolicy],
} as const

/**
 * The middleware and the prefix apply to the endpoints already in the group, so both must stay
 * after `add`; a route appended later in the chain would have neither authorization nor the
 * version prefix. A tool name of 512 characters passes and one of 513 fails. The event route gives
 * the same schema to the stream and to `withSseEvents`, and the two must stay equal.
 */
export class DataSourcesGroup extends HttpApiGroup.make("dataSources")
  .add(
    HttpApiEndpoint.post("initiateDataSourceConnection", "/data-sources/:provider/connect/initiate", {
      params,
      payload: ConnectInitiateInput,
      success: ConnectInitiateResult,
      error: [...connectorErrors, OrganizationCredentialMissing],
    }),
    HttpApiEndpoint.post("completeDataSourceConnection", "/data-sources/:provider/connect/complete", {
      params,
      payload: ConnectCompleteInput,
      success: ConnectCompleteResult,
      error: [UnknownProvider, ConnectionFailed, ConnectionRejected],
    }),
    HttpApiEndpoint.get("getDataSourceStatus", "/data-sources/status", { success: DataSourceStatusList }),
    HttpApiEndpoint.get("getDataSourceCatalog", "/data-sources/catalog", { success: DataSourceCatalog }),
    HttpApiEndpoint.post("reconcileDataSourceStatus", "/data-sources/status/reconcile", {
      success: DataSourceVerificationList,
    }),
    HttpApiEndpoint.delete("disconnectDataSource", "/data-sources/:provider", {
      params,
      success: EmptyResponse,
      error: [UnknownProvider, NotConnected],
    }),
    HttpApiEndpoint.get("getDataSourceApprovalLink", "/data-sources/:provider/approval-link", {
      params,
      success: ApprovalLink,
      error: approvalErrors,
    }),
    HttpApiEndpoint.post("markOrgApprovalRequested", "/data-sources/:provider/org-approval/requested", {
      params,
      success: EmptyResponse,
      error: approvalErrors,
    }),
    HttpApiEndpoint.post("setOrganizationCredential", "/data-sources/:provider/organization-credential", {
      payload: OrganizationCredentialInput,
      ...credentialChange,
    }),
    HttpApiEndpoint.delete(
      "clearOrganizationCredential",
      "/data-sources/:provider/organization-credential",
      credentialChange,
    ),
    HttpApiEndpoint.get("getDataSourceTools", "/data-sources/:provider/tools", {
      params,
      success: DataSourceToolList,
      error: toolErrors,
    }),
    HttpApiEndpoint.get("getDataSourceEffectivePolicies", "/data-sources/:provider/tools/effective", {
      params,
      success: EffectivePolicyList,
      error: toolErrors,
    }),
    withSseEvents(
      HttpApiEndpoint.get("subscribeDataSourceEvents", "/data-sources/events/stream", {
        success: taggedEventStream(DataSourceEvent),
      }),
      DataSourceEvent,
    ),
    HttpApiEndpoint.put("setToolPolicy", "/data-sources/:provider/tools/:toolName/policy", {
      params: { ...params, toolName: PathText.check(Schema.isMaxLength(512)) },
      ...policyChange,
    }),
    HttpApiEndpoint.put("setSectionPolicy", "/data-sources/:provider/sections/:section/policy", {
      params: { ...params, section: PolicySection },
      ...policyChange,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
