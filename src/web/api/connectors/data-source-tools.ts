import { Schema } from "effect"
import { defaulted } from "#contract/common/field-kinds.ts"
import { readableItems } from "#contract/common/readable-items.ts"
import { ToolPolicyChangedEvent } from "#contract/session/session-event.ts"
import { ToolGroup, ToolPolicy } from "./tool-policy.ts"

/** The read-only tools of a connector, or all its other tools. */
export const PolicySection = Schema.Literals(["read_only", "write_and_delete"])
export type PolicySection = typeof PolicySection.Type

/** One tool as the permissions screen shows it. */
export const ToolPolicyView = Schema.Struct({
  name: Schema.String,
  description: Schema.String,
  group: ToolGroup,
  policy: ToolPolicy,
  /**
   * The tool has moved to another group since the user chose its policy: its access is restricted until they choose
   * again.
   */
  escalated: Schema.Boolean,
})
export type ToolPolicyView = typeof ToolPolicyView.Type

export const DataSourceToolList = Schema.Struct({
  tools: readableItems(ToolPolicyView),
  /** Tools that the connector offers, but that are withheld from the assistant. */
  leftOutTools: defaulted(
    readableItems(Schema.Struct({ name: Schema.String, reason: Schema.Literal("schema_too_large") })),
    [],
  ),
})
export type DataSourceToolList = typeof DataSourceToolList.Type

export const EffectivePolicyList = Schema.Struct({
  tools: readableItems(Schema.Struct({ name: Schema.String, group: ToolGroup, effectivePolicy: ToolPolicy })),
})
export type EffectivePolicyList = typeof EffectivePolicyList.Type

export const ToolPolicyInput = Schema.Struct({ policy: ToolPolicy })
export type ToolPolicyInput = typeof ToolPolicyInput.Type

export const DataSourceEvent = Schema.Struct({ ...ToolPolicyChangedEvent.fields, timestamp: Schema.String })
export type DataSourceEvent = typeof DataSourceEvent.Type
