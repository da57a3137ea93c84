import { Record } from "effect"
import { Button, type ButtonVariant } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from "#design-system/menus/dropdown-menu.tsx"
import type { AutomationSort } from "./sort-automations.ts"

const SORT_LABELS: Readonly<Record<AutomationSort, string>> = { next_run: "Next run", name: "Name" }

interface SortProps {
  readonly value: AutomationSort
  readonly onChange: (sort: AutomationSort) => void
}

export const AutomationSortMenu = ({ value, onChange }: SortProps) => (
  <DropdownMenu modal={false}>
    <DropdownMenuTrigger asChild>
      <Button variant="secondary" aria-label={`Sort automations: ${SORT_LABELS[value]}`} className="px-3">
        {SORT_LABELS[value]}
        <Icon icon="ph:caret-down" width={12} />
      </Button>
    </DropdownMenuTrigger>
    <DropdownMenuContent align="end">
      <DropdownMenuRadioGroup value={value}>
        {Record.toEntries(SORT_LABELS).map(([sort, label]) => (
          <DropdownMenuRadioItem key={sort} value={sort} onSelect={() => onChange(sort)}>
            {label}
          </DropdownMenuRadioItem>
        ))}
      </DropdownMenuRadioGroup>
    </DropdownMenuContent>
  </DropdownMenu>
)

interface NewProps {
  readonly variant?: ButtonVariant
  readonly onPress: () => void
}

export const NewAutomationButton = ({ variant, onPress }: NewProps) => (
  <Button variant={variant} onClick={() => onPress()}>
    <Icon icon="ph:plus" />
    New automation
  </Button>
)
