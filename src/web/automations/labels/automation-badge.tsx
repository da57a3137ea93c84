import { Badge } from "#design-system/status/badge.tsx"
import type { AutomationSummary } from "#web/api/automations/automation.ts"
import { automationBadgeLabel } from "./automation-labels.ts"

export const AutomationBadge = ({ badge }: Pick<AutomationSummary, "badge">) => {
  const label = automationBadgeLabel(badge)
  return (
    label && (
      <Badge variant={badge === "failed" ? "destructive" : "secondary"} className="shrink-0">
        {label}
      </Badge>
    )
  )
}
