import { useId } from "react"
import {
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
} from "#design-system/menus/dropdown-menu.tsx"
import type { AccessPolicy, AccessSummary } from "#web/api/library/entry-access.ts"
import { ACCESS_MODE_LABELS } from "../entry-views/entry-icons.tsx"
import { ChoiceMenu, ViewerRoleChoice } from "./choice-menu.tsx"
import type { ModeOption } from "./share-rules.ts"

interface AccessModeSelectProps {
  readonly summary: AccessSummary
  readonly policy: AccessPolicy | null
  readonly modes: ReadonlyArray<ModeOption>
  readonly disabled: boolean
  readonly onModeChange: (mode: string) => void
}

/** The button shows who can open the entry now; the checked menu item is the mode that the policy is set to. */
export const AccessModeSelect = ({ summary, policy, modes, disabled, onModeChange }: AccessModeSelectProps) => {
  const id = useId()
  const label = ACCESS_MODE_LABELS[summary]
  return (
    <div className="flex flex-col gap-1.5">
      <span id={`${id}-label`} className="type-label">
        Who has access
      </span>
      <div className="flex gap-2">
        <ChoiceMenu
          variant="outline"
          align="start"
          className="min-w-0 flex-1"
          aria-labelledby={`${id}-label ${id}-value`}
          disabled={disabled}
          value={
            <span id={`${id}-value`} className="truncate">
              {label}
            </span>
          }
        >
          <DropdownMenuRadioGroup value={policy?.mode ?? ""} onValueChange={onModeChange}>
            {modes.map((option) => (
              <DropdownMenuRadioItem key={option.mode} value={option.mode}>
                {option.label}
              </DropdownMenuRadioItem>
            ))}
          </DropdownMenuRadioGroup>
        </ChoiceMenu>
        {(summary === "team" || summary === "link") && (
          <ChoiceMenu variant="secondary" align="end" className="w-22" disabled={disabled} value="Viewer">
            <DropdownMenuLabel>{label}</DropdownMenuLabel>
            <ViewerRoleChoice />
          </ChoiceMenu>
        )}
      </div>
    </div>
  )
}
