import { Fragment } from "react"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuFieldTrigger,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
} from "#design-system/menus/dropdown-menu.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { ListItem } from "#design-system/lists/list-item.tsx"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import type { SettingsNavGroup, SettingsSection } from "./section-registry.ts"

interface Props {
  readonly groups: ReadonlyArray<SettingsNavGroup>
  readonly active: SettingsSection | undefined
  readonly onSelect: (sectionId: string) => void
}

export const SettingsSectionNav = ({ groups, active, onSelect }: Props) => (
  <nav
    aria-label="Settings sections"
    className="flex min-h-0 flex-col gap-4.5 overflow-y-auto px-3 pb-3 [scrollbar-width:thin]"
  >
    {groups.map(({ id, label, sections }) => (
      <div key={id} className="flex flex-col gap-0.5">
        {label !== null && <h3 className="px-2.5 py-1 type-micro text-muted-foreground">{label}</h3>}
        {sections.map((section) => (
          <ListItem
            key={section.id}
            variant={section.id === active?.id ? "active" : "default"}
            aria-current={section.id === active?.id ? "page" : undefined}
            className={FOCUS_RING_INSET}
            icon={<Icon icon={section.icon} />}
            onClick={() => onSelect(section.id)}
          >
            {section.label}
          </ListItem>
        ))}
      </div>
    ))}
  </nav>
)

/** Replaces the navigation column in a narrow window. */
export const SettingsSectionDropdown = ({ groups, active, onSelect }: Props) => (
  <div className="px-5 pb-4">
    <DropdownMenu modal={false}>
      <DropdownMenuFieldTrigger aria-label={`Settings section: ${active?.label ?? "Select"}`} placeholder="Select">
        {active && (
          <span className="flex items-center gap-2.5 type-nav leading-5">
            <Icon icon={active.icon} className="text-primary" />
            {active.label}
          </span>
        )}
      </DropdownMenuFieldTrigger>
      <DropdownMenuContent className="w-(--radix-dropdown-menu-trigger-width)">
        {groups.map(({ id, label, sections }, index) => (
          <Fragment key={id}>
            {index > 0 && <DropdownMenuSeparator />}
            <DropdownMenuRadioGroup aria-label={label ?? undefined} value={active?.id ?? ""} onValueChange={onSelect}>
              {label !== null && <DropdownMenuLabel>{label}</DropdownMenuLabel>}
              {sections.map((section) => (
                <DropdownMenuRadioItem key={section.id} value={section.id}>
                  <Icon icon={section.icon} />
                  {section.label}
                </DropdownMenuRadioItem>
              ))}
            </DropdownMenuRadioGroup>
          </Fragment>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  </div>
)
