/*
 * Draws one automation as a sidebar button with its icon, name, unread dot and, for some states, a
 * badge. The badge set decides both what is seen and what the accessible label says, so the two
 * stay in step. Pressing the row hands the automation's id to `onOpen`.
 */
import { memo } from "react"
import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import type { AutomationId } from "#web/api/automations/automation-ids.ts"
import type { AutomationBadge, AutomationSummary } from "#web/api/automations/automation.ts"
import { automationBadgeLabel } from "../labels/automation-labels.ts"
import { UnreadDot } from "./unread-dot.tsx"

/** The sidebar doesn't say "Paused". */
export const AUTOMATION_BADGES: ReadonlySet<AutomationBadge> = new Set([
  "queued",
  "running",
  "needs_approval",
  "failed",
])

/**
 * Null means that the state isn't shown, as with "on"; the row and its label both rely on that.
 */
const shownBadge = (badge: AutomationBadge) => (AUTOMATION_BADGES.has(badge) ? automationBadgeLabel(badge) : null)

/**
 * Leaving out the null badge avoids a stray comma: an unread "Digest" with badge "on" gives
 * "Digest Unread". The label replaces the button's content for screen readers, so the unread state
 * has to be in it.
 */
export const automationRowAriaLabel = (name: string, badge: AutomationBadge, unread: boolean): string =>
  `${[name, shownBadge(badge)].filter(Boolean).join(", ")}${unread ? " Unread" : ""}`

interface Props {
  readonly summary: AutomationSummary
  readonly active: boolean
  /**
   * Has to keep its identity between renders, or `memo` can't skip rows whose summary is
   * unchanged.
   */
  readonly onOpen: (automationId: AutomationId) => void
}

/** The content of a list item of the sidebar's pinned section. */
export const AutomationSummaryRow = memo(function AutomationSummaryRow({ summary, active, onOpen }: Props) {
  const { automation, badge, unread } = summary
  return (
    <button
      type="button"
      aria-current={active ? "page" : undefined}
      aria-label={automationRowAriaLabel(automation.name, badge, unread)}
      className={cn(
        "flex h-8 w-full items-center gap-2.5 rounded pr-1.5 pl-2.5 text-start type-nav transition-colors",
        active ? "bg-selected" : "hover:bg-secondary-hover",
        FOCUS_RING_INSET,
      )}
      onClick={() => onOpen(automation.id)}
    >
      <span className={cn("relative flex shrink-0", active ? "text-primary" : "text-muted-foreground")}>
        <Icon icon="ph:robot" width={16} />
        {unread && <UnreadDot unread className="absolute -top-0.5 -right-0.5" />}
      </span>
      <TruncatedText text={automation.name} dir="auto" side="right" className="min-w-0 flex-1 text-left leading-5" />
      {shownBadge(badge) && (
        <Badge variant={badge === "failed" ? "destructive" : "secondary"} className="shrink-0 px-1.5 py-0">
          {shownBadge(badge)}
        </Badge>
      )}
    </button>
  )
})
