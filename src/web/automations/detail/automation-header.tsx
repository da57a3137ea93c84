/*
 * Shows the automation's name and menu beside its next run, badge and on/off switch. The switch
 * hook takes the current state, the refresh handles and a function that sends the change, and
 * gives back a toggle and a pending flag that disables the switch. The checked state is taken from
 * the summary, not from the click itself.
 */
import type { ReactNode } from "react"
import { Switch } from "#design-system/controls/switch.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"
import type { AutomationSummary } from "#web/api/automations/automation.ts"
import { useAutomationMutations } from "../client/automation-mutations.ts"
import { AutomationBadge } from "../labels/automation-badge.tsx"
import { nextRunLabel } from "../labels/automation-labels.ts"
import { localTimeZone } from "../labels/day-time.ts"
import { useAutomationSwitch } from "../switch/use-automation-switch.tsx"

interface Props {
  readonly summary: AutomationSummary
  readonly isRefreshing: boolean
  readonly refresh: () => void
  /**
   * Rendered right after the name, so the header needs no knowledge of the run and dialog state
   * that the menu works with.
   */
  readonly menuSlot: ReactNode
}

export const AutomationHeader = ({ summary, isRefreshing, refresh, menuSlot }: Props) => {
  const { enabled, id, name } = summary.automation
  const { disable, enable } = useAutomationMutations()
  const { pending, toggle } = useAutomationSwitch({
    name,
    isOn: enabled,
    enabled,
    isRefreshing,
    refresh,
    // The target is the wanted state: true calls enable with the id, false calls disable. The
    // result goes back to the hook.
    send: (target) => (target ? enable : disable)(id),
  })
  // The next run is shown for an enabled automation only. The switch keeps one fixed accessible
  // name because its checked state already tells on from off, while the tooltip names what a click
  // would do.
  return (
    <header className="flex flex-col gap-x-4 gap-y-3 @3xl:flex-row @3xl:items-center">
      <div className="flex min-w-0 items-center gap-2">
        <h1 dir="auto" title={name} className="line-clamp-2 type-greeting wrap-anywhere @max-md:type-section">
          {name}
        </h1>
        {menuSlot}
      </div>
      <span aria-hidden className="-ml-2 h-5 w-px shrink-0 bg-border @max-3xl:hidden" />
      <div className="flex min-h-6 shrink-0 grow items-center gap-3">
        {enabled && (
          <p className="type-helper text-muted-foreground tabular-nums">{nextRunLabel(summary, localTimeZone())}</p>
        )}
        <AutomationBadge badge={summary.badge} />
        <Tooltip>
          <TooltipTrigger asChild>
            <Switch
              aria-label="Automation active"
              className="ml-auto"
              checked={enabled}
              disabled={pending}
              onCheckedChange={toggle}
            />
          </TooltipTrigger>
          <TooltipContent>{enabled ? "Pause automation" : "Turn on automation"}</TooltipContent>
        </Tooltip>
      </div>
    </header>
  )
}
