import type { PolicySection, ToolPolicyView } from "#web/api/connectors/data-source-tools.ts"
import type { ToolPolicy } from "#web/api/connectors/tool-policy.ts"

export interface SectionDefinition {
  readonly section: PolicySection
  readonly title: string
}

export const PERMISSION_SECTIONS: ReadonlyArray<SectionDefinition> = [
  { section: "read_only", title: "Read-only" },
  { section: "write_and_delete", title: "Write and delete" },
]

export const TOOL_POLICY_ORDER: ReadonlyArray<ToolPolicy> = ["always_allow", "needs_approval", "off"]

export const TOOL_POLICY_LABELS = { always_allow: "Always allow", needs_approval: "Needs approval", off: "Blocked" }

export const TOOL_POLICY_ICONS = {
  always_allow: "ph:check-circle",
  needs_approval: "ph:dots-three-circle",
  off: "ph:minus-circle",
}

export const groupToolsBySection = (tools: ReadonlyArray<ToolPolicyView>) => ({
  readOnly: tools.filter(({ group }) => group === "read_only"),
  writeAndDelete: tools.filter(({ group }) => group !== "read_only"),
})

export type SectionLevel = ToolPolicy | "custom" | "empty"

export const sectionPolicyLevel = (tools: ReadonlyArray<Pick<ToolPolicyView, "policy">>): SectionLevel =>
  tools.length === 0
    ? "empty"
    : (TOOL_POLICY_ORDER.find((policy) => tools.every((tool) => tool.policy === policy)) ?? "custom")

export const sectionLevelLabel = (level: SectionLevel): string =>
  ({ ...TOOL_POLICY_LABELS, custom: "Custom", empty: "None" })[level]

export const sectionLevelIcon = (level: SectionLevel): string =>
  ({ ...TOOL_POLICY_ICONS, custom: "ph:dots-three", empty: "ph:minus" })[level]
