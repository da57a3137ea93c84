import { Schema } from "effect"

/** Whether the assistant may call a tool: never, without asking, or after the user's decision. */
export const ToolPolicy = Schema.Literals(["off", "always_allow", "needs_approval"])
export type ToolPolicy = typeof ToolPolicy.Type

export const ToolGroup = Schema.Literals(["read_only", "write", "delete"])
export type ToolGroup = typeof ToolGroup.Type
