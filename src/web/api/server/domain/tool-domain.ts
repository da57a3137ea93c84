import { Schema } from "effect"
import { defaulted } from "#contract/common/field-kinds.ts"
import { CapabilityKey, MissingCapability } from "../../actions/approval.ts"
import { ConnectorProvider } from "../../connectors/connector-provider.ts"
import { ToolGroup, ToolPolicy } from "../../connectors/tool-policy.ts"

/** One tool that a connector offers. */
export const ToolDescriptor = Schema.Struct({
  provider: ConnectorProvider,
  /** The name by which the assistant calls the tool: `mcp__<slug>__<name>`. */
  qualifiedName: Schema.String,
  name: Schema.String,
  description: Schema.String,
  /** The schema of its input. */
  parameters: Schema.Json,
  mutating: Schema.Boolean,
  group: ToolGroup,
  /** The arguments that the backend fills in from the connection. */
  boundArguments: defaulted(Schema.Array(Schema.String), []),
})
export type ToolDescriptor = typeof ToolDescriptor.Type

const KnownMissingCapability = Schema.Struct({ ...MissingCapability.fields, key: CapabilityKey })

const policyInEffect = { effectivePolicy: ToolPolicy, missingCapability: Schema.optionalKey(KnownMissingCapability) }

export const PolicyAnnotatedToolDescriptor = Schema.Struct({ ...ToolDescriptor.fields, ...policyInEffect })
export type PolicyAnnotatedToolDescriptor = typeof PolicyAnnotatedToolDescriptor.Type

export const EffectiveToolPolicy = Schema.Struct({ name: Schema.String, group: ToolGroup, ...policyInEffect })
export type EffectiveToolPolicy = typeof EffectiveToolPolicy.Type

/** A missing capability, with the tools that are unavailable without it. */
export const MissingCapabilityTools = Schema.Struct({
  ...KnownMissingCapability.fields,
  names: Schema.Array(Schema.String),
})
export type MissingCapabilityTools = typeof MissingCapabilityTools.Type

const toolsHeldBack = {
  blockedToolNames: defaulted(Schema.Array(Schema.String), []),
  capabilityMissing: defaulted(Schema.Array(MissingCapabilityTools), []),
}

/** What the assistant is told about one connector of a thread. */
export const ConnectorGateway = Schema.Struct({
  provider: ConnectorProvider,
  capabilityLine: Schema.String,
  toolNames: Schema.Array(Schema.String),
  ...toolsHeldBack,
})
export type ConnectorGateway = typeof ConnectorGateway.Type

export const OpenConnectorPermission = Schema.Struct({
  provider: ConnectorProvider,
  blockedToolNames: Schema.Array(Schema.String),
  capabilityMissing: Schema.Array(MissingCapabilityTools),
})
export type OpenConnectorPermission = typeof OpenConnectorPermission.Type

/** The tools that a thread may use. */
export const ThreadToolSurface = Schema.Struct({
  gateways: Schema.Array(ConnectorGateway),
  tools: Schema.Array(PolicyAnnotatedToolDescriptor),
  openConnectorPermissions: defaulted(Schema.Array(OpenConnectorPermission), []),
})
export type ThreadToolSurface = typeof ThreadToolSurface.Type

export const ConnectorOpened = Schema.Struct({
  provider: ConnectorProvider,
  loadedToolNames: Schema.Array(Schema.String),
  /** The connectors that were closed in the same step. */
  closedProviders: Schema.Array(ConnectorProvider),
  alreadyOpen: Schema.Boolean,
  /** How many of its tools were left unloaded. */
  truncatedCount: Schema.Finite,
  ...toolsHeldBack,
})
export type ConnectorOpened = typeof ConnectorOpened.Type
