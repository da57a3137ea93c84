import { useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from "#design-system/menus/dropdown-menu.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import type { ToolPolicy } from "#web/api/connectors/tool-policy.ts"
import {
  type SectionLevel,
  sectionLevelIcon,
  sectionLevelLabel,
  TOOL_POLICY_ICONS,
  TOOL_POLICY_LABELS,
  TOOL_POLICY_ORDER,
} from "./permission-rules.ts"

const TONES: Readonly<Record<SectionLevel, string>> = {
  always_allow: "text-success",
  needs_approval: "text-warning",
  off: "text-destructive",
  custom: "text-muted-foreground",
  empty: "text-muted-foreground",
}

const NARROWED = "Access is currently narrowed because the tool's classification changed. Re-select to re-approve."

interface ControlProps {
  /** Shown as `aria-disabled`: a disabled button would lose the keyboard's focus while its own change is saved. */
  readonly disabled: boolean
  readonly onSelect: (policy: ToolPolicy) => void
}

interface ToggleProps extends ControlProps {
  readonly label: string
  readonly policy: ToolPolicy
  readonly escalated: boolean
}

export const ToolPolicyToggle = ({ label, policy, escalated, disabled, onSelect }: ToggleProps) => (
  <fieldset
    aria-label={`${label} permission`}
    className={cn("flex shrink-0 gap-0.5 rounded border p-0.5 transition-opacity", disabled && "opacity-45")}
  >
    {TOOL_POLICY_ORDER.map((choice) => {
      const isSelected = choice === policy
      const isNarrowed = isSelected && escalated
      return (
        <Tooltip key={choice}>
          <TooltipTrigger
            type="button"
            aria-label={`${TOOL_POLICY_LABELS[choice]} ${label}`}
            aria-pressed={isSelected}
            aria-disabled={disabled}
            className={cn(
              "relative grid h-7 w-8 place-items-center rounded transition-colors",
              isSelected ? ["bg-selected", TONES[choice]] : "text-muted-foreground hover:bg-secondary-hover",
              FOCUS_RING_INSET,
            )}
            onClick={() => !disabled && (!isSelected || escalated) && onSelect(choice)}
          >
            <Icon icon={TOOL_POLICY_ICONS[choice]} />
            {isNarrowed && <span className="absolute top-0.5 right-0.5 size-1.5 rounded-full bg-warning" />}
          </TooltipTrigger>
          <TooltipContent>{isNarrowed ? NARROWED : TOOL_POLICY_LABELS[choice]}</TooltipContent>
        </Tooltip>
      )
    })}
  </fieldset>
)

interface MenuProps extends ControlProps {
  readonly sectionTitle: string
  readonly level: SectionLevel
}

export const SectionPolicyMenu = ({ sectionTitle, level, disabled, onSelect }: MenuProps) => {
  const [isOpen, setOpen] = useState(false)
  return (
    <DropdownMenu open={isOpen} onOpenChange={(open) => setOpen(open && !disabled)}>
      <DropdownMenuTrigger asChild>
        <Button
          variant="outline"
          size="sm"
          aria-label={`All ${sectionTitle} permission: ${sectionLevelLabel(level)}`}
          aria-disabled={disabled}
          className="gap-1.5 px-2 aria-disabled:pointer-events-none aria-disabled:opacity-45"
        >
          <Icon icon={sectionLevelIcon(level)} className={TONES[level]} />
          {sectionLevelLabel(level)}
          <Icon icon="ph:caret-down" width={12} className="text-muted-foreground" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" aria-labelledby={undefined} aria-label={`Set all ${sectionTitle}`}>
        {TOOL_POLICY_ORDER.map((policy) => (
          <DropdownMenuItem key={policy} onSelect={() => onSelect(policy)}>
            <Icon icon={TOOL_POLICY_ICONS[policy]} className={TONES[policy]} />
            {TOOL_POLICY_LABELS[policy]}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
