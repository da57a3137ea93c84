import { Schema } from "effect"
import { defaulted, NullableText, nullWhenAbsent } from "#contract/common/field-kinds.ts"
import { CapabilityKey } from "../actions/approval.ts"
import { ConnectorProvider } from "./connector-provider.ts"
import { InstanceOption } from "./data-source-catalog.ts"
import { ToolGroup } from "./tool-policy.ts"

/** Whether the OAuth client registers itself with the connector, or was registered there by a person. */
export const AuthStyle = Schema.Literals(["self_registration", "bring_your_own_application"])
export type AuthStyle = typeof AuthStyle.Type

/** Connectors that share one OAuth application. */
export const ApplicationGroup = Schema.Literals(["google", "microsoft"])
export type ApplicationGroup = typeof ApplicationGroup.Type

export const DocumentDialect = Schema.Literals(["drive", "graph", "notion", "gamma", "atlassian", "slite"])
export type DocumentDialect = typeof DocumentDialect.Type

/** The names of the connector's tools that list and read documents. */
export const DocumentTools = Schema.Struct({
  dialect: DocumentDialect,
  search: Schema.String,
  listRecent: Schema.String,
  read: Schema.String,
})
export type DocumentTools = typeof DocumentTools.Type

/** An optional capability of a connection: the extra scopes that it needs, and the tools that need it. */
export const Capability = Schema.Struct({
  key: CapabilityKey,
  scopes: Schema.Array(Schema.String),
  tools: Schema.Array(Schema.String),
  guidance: Schema.String,
})
export type Capability = typeof Capability.Type

/** For an authorization server that can't be discovered. The issuer may hold the placeholder `{tenantid}`. */
export const StaticAuthorizationMetadata = Schema.Struct({
  issuer: Schema.String,
  authorizationEndpoint: Schema.String,
  tokenEndpoint: Schema.String,
  jwksUri: Schema.String,
  advertisesIssParameter: Schema.Boolean,
})
export type StaticAuthorizationMetadata = typeof StaticAuthorizationMetadata.Type

const Requirement = Schema.Literals(["required", "none"])

export const AuthorizationDiscovery = Schema.Union([
  Schema.TaggedStruct("mcp_server_discovery", {}),
  Schema.TaggedStruct("auth_server_discovery", { authServerUrl: Schema.String }),
  Schema.TaggedStruct("static_metadata", { metadata: StaticAuthorizationMetadata, organizationApproval: Requirement }),
])
export type AuthorizationDiscovery = typeof AuthorizationDiscovery.Type

/** `redirectUri` tells whether the redirect URL is shown beside the steps. */
export const AdminPrerequisite = Schema.Union([
  Schema.TaggedStruct("none", {}),
  Schema.TaggedStruct("external_console", {
    steps: Schema.NonEmptyArray(Schema.String),
    redirectUri: Schema.optionalKey(Requirement),
  }),
])
export type AdminPrerequisite = typeof AdminPrerequisite.Type

const instanceInput = {
  mcpPath: Schema.String,
  hostSuffix: Schema.String,
  inputLabel: Schema.String,
  inputPlaceholder: Schema.String,
}

/** How the user identifies their instance of the connector: as the `{instance}` of a host, or by choosing a host. */
export const InstanceScope = Schema.Union([
  Schema.TaggedStruct("template", { hostTemplate: Schema.String, ...instanceInput }),
  Schema.TaggedStruct("choice", {
    ...instanceInput,
    options: Schema.NonEmptyArray(Schema.Struct({ ...InstanceOption.fields, host: Schema.String })),
  }),
])
export type InstanceScope = typeof InstanceScope.Type

export const TokenRevocation = Schema.Union([
  Schema.TaggedStruct("none", {}),
  Schema.TaggedStruct("bearer_post", { endpoint: Schema.String }),
  Schema.TaggedStruct("client_basic_post", { endpoint: Schema.String }),
])
export type TokenRevocation = typeof TokenRevocation.Type

/** The definition of one connector. */
export class ProviderConfig extends Schema.Class<ProviderConfig>("ProviderConfig")({
  provider: ConnectorProvider,
  authStyle: AuthStyle,
  defaultScopes: Schema.Array(Schema.String),
  capabilities: defaulted(Schema.Array(Capability), []),
  mutatingToolsPermitted: Schema.Boolean,
  /** Tools with a fixed group, which overrides the one that the connector declares. */
  toolClassification: defaulted(Schema.Record(Schema.String, ToolGroup), {}),
  documentTools: nullWhenAbsent(DocumentTools),
  namedTools: defaulted(Schema.Array(Schema.String), []),
  /** The deployment setting that overrides the MCP endpoint. */
  serverUrlEnvKey: NullableText,
  serverUrlDefault: nullWhenAbsent(Schema.String),
  clientIdEnvKey: NullableText,
  clientSecretEnvKey: NullableText,
  clientCredentialsRequired: Schema.Boolean,
  authorization: AuthorizationDiscovery,
  /** Scopes that a token may contain although they weren't requested, without the connection being refused. */
  toleratedResponseScopes: Schema.Array(Schema.String),
  /** How a refresh token is requested. */
  refreshCredentialRequest: Schema.Literals(["provider_parameter", "dedicated_scope"]),
  applicationGroup: Schema.NullOr(ApplicationGroup),
  resourceIndicator: nullWhenAbsent(Schema.String),
  tokenEndpointDialect: defaulted(Schema.Literals(["standard", "slack"]), "standard"),
  revocation: defaulted(TokenRevocation, { _tag: "none" }),
  tokenEndpointAuthMethod: defaulted(
    Schema.Literals(["client_secret_post", "client_secret_basic"]),
    "client_secret_post",
  ),
  dynamicRegistration: defaulted(Schema.Literals(["public", "confidential"]), "public"),
  instanceScope: nullWhenAbsent(InstanceScope),
  /** Whether the organisation must supply client credentials of its own. */
  organizationCredential: defaulted(Requirement, "none"),
  adminPrerequisite: defaulted(AdminPrerequisite, { _tag: "none" }),
  /**
   * In every tool call, each of `argumentNames` is set to that field of the token response. The constants are sent
   * unchanged.
   */
  boundArguments: nullWhenAbsent(
    Schema.Struct({
      tokenResponseField: Schema.String,
      argumentNames: Schema.Array(Schema.String),
      constants: Schema.Record(Schema.String, Schema.String),
    }),
  ),
}) {
  get requiresOrganizationApproval(): boolean {
    return this.authorization._tag === "static_metadata" && this.authorization.organizationApproval === "required"
  }

  get organizationApprovalAvailable(): boolean {
    return this.authorization._tag === "static_metadata" && this.authorization.organizationApproval !== "none"
  }

  get hasOrganizationApprovalPath(): boolean {
    return this.organizationApprovalAvailable || this.adminPrerequisite._tag !== "none"
  }
}
