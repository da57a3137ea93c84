/*
 * Renders the controlled input for a provider's instance: a menu when the catalogue entry brings a
 * list of options, otherwise a free text field. The parent owns the value, so either control only
 * reports a change through onChange and shows whatever comes back as the value prop.
 */
import { TextField } from "#design-system/fields/text-field.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuFieldTrigger,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
} from "#design-system/menus/dropdown-menu.tsx"
import type { DataSourceCatalogEntry } from "#web/api/connectors/data-source-catalog.ts"

/**
 * Put before the real options, this row lets a choice be undone: picking it sends "" to onChange.
 * Its label also serves as the trigger's placeholder.
 */
const NO_CHOICE = { value: "", label: "Choose one" }

interface Props {
  readonly provider: string
  readonly entry: DataSourceCatalogEntry | undefined
  readonly value: string
  readonly onChange: (value: string) => void
}

/** The tenant or workspace that some providers need before their consent page can be found. */
export const InstanceField = ({ provider, entry, value, onChange }: Props) => {
  const id = `ds-instance-${provider}`
  const label = entry?.instanceLabel ?? "Workspace"
  // Only an absent list leads to the text field. An empty list still gives the menu, with "Choose
  // one" as its single row.
  if (!entry?.instanceOptions) {
    return (
      <TextField
        id={id}
        label={label}
        className="max-w-sm"
        placeholder={entry?.instancePlaceholder ?? ""}
        autoComplete="off"
        spellCheck={false}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
    )
  }
  // A value that matches no option leaves this undefined: the trigger then shows its placeholder
  // and the group marks the "Choose one" row.
  const chosen = entry.instanceOptions.find((option) => option.value === value)
  return (
    <div className="flex max-w-sm flex-col gap-1.5">
      <span id={`${id}-label`} className="type-label">
        {label}
      </span>
      <DropdownMenu>
        <DropdownMenuFieldTrigger id={id} aria-labelledby={`${id}-label`} placeholder={NO_CHOICE.label}>
          {chosen?.label}
        </DropdownMenuFieldTrigger>
        <DropdownMenuContent align="start" className="w-(--radix-dropdown-menu-trigger-width)">
          <DropdownMenuRadioGroup value={chosen?.value ?? ""} onValueChange={onChange}>
            {[NO_CHOICE, ...entry.instanceOptions].map((option) => (
              <DropdownMenuRadioItem key={option.value} value={option.value}>
                {option.label}
              </DropdownMenuRadioItem>
            ))}
          </DropdownMenuRadioGroup>
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  )
}
