import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from "#design-system/menus/dropdown-menu.tsx"
import type { LibraryDisplayType } from "#web/api/library/library-entry.ts"
import type { TypeFacet } from "#web/api/library/library-pages.ts"
import { DISPLAY_TYPE_LABELS, DisplayTypeIcon } from "../entry-views/entry-icons.tsx"

const ALL = "all"

interface LibraryTypeFilterProps {
  readonly facets: ReadonlyArray<TypeFacet>
  readonly value: LibraryDisplayType | undefined
  readonly onChange: (type: LibraryDisplayType | undefined) => void
}

export const LibraryTypeFilter = ({ facets, value, onChange }: LibraryTypeFilterProps) => {
  const choices = facets.filter(({ count }) => count > 0)
  const label = value && DISPLAY_TYPE_LABELS[value]
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild aria-label={label && `Type: ${label}`}>
        <Button variant="outline" className="shrink-0 px-3">
          {label ?? "All types"}
          <Icon icon="ph:caret-down" width={12} className="text-muted-foreground" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="min-w-52">
        <DropdownMenuRadioGroup
          value={value ?? ALL}
          onValueChange={(chosen) => onChange(choices.find(({ displayType }) => displayType === chosen)?.displayType)}
        >
          <DropdownMenuRadioItem value={ALL}>All types</DropdownMenuRadioItem>
          {choices.map(({ count, displayType }) => (
            <DropdownMenuRadioItem key={displayType} value={displayType}>
              <DisplayTypeIcon displayType={displayType} decorative />
              {DISPLAY_TYPE_LABELS[displayType]}{" "}
              <span className="ml-auto text-muted-foreground tabular-nums">{count.toLocaleString("en-US")}</span>
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
