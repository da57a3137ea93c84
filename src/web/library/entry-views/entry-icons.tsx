/*
 * Gives each display type and access mode its label and icon, and draws them. The tables are full
 * records over their unions, so a new member doesn't compile until it has a row in both of its
 * tables. The two components look up their pair and share one helper for the rest.
 */
import { Icon } from "#design-system/icons/icon.tsx"
import type { AccessSummary } from "#web/api/library/entry-access.ts"
import type { LibraryDisplayType } from "#web/api/library/library-entry.ts"

export const DISPLAY_TYPE_LABELS: Readonly<Record<LibraryDisplayType, string>> = {
  agenda: "Agenda",
  transcript: "Transcript",
  summary: "Summary",
  pdf: "PDF",
  markdown: "Markdown",
  code: "Code",
  html: "HTML",
  document: "Document",
}

export const DISPLAY_TYPE_ICONS: Readonly<Record<LibraryDisplayType, string>> = {
  agenda: "ph:list-bullets",
  transcript: "ph:subtitles",
  summary: "ph:article",
  pdf: "ph:file-pdf",
  markdown: "ph:file-md",
  code: "ph:code",
  html: "ph:file-html",
  document: "ph:file-text",
}

export const ACCESS_MODE_LABELS: Readonly<Record<AccessSummary, string>> = {
  only_you: "Only you",
  invited: "Only people invited",
  team: "Entire team",
  link: "Anyone with the link",
}

/**
 * `invited` and `team` have the same icon, so only the label tells them apart.
 */
export const ACCESS_MODE_ICONS: Readonly<Record<AccessSummary, string>> = {
  only_you: "ph:lock",
  invited: "ph:users",
  team: "ph:users",
  link: "ph:globe",
}

interface Look {
  readonly size?: number | undefined
  /** Hides the icon from screen readers: its label is shown as text beside it. */
  readonly decorative?: boolean | undefined
  readonly className?: string | undefined
}

/**
 * The label becomes the icon's accessible name. For a decorative icon the property is left out, so
 * the name isn't read twice beside the visible text.
 */
const iconProps = ({ className, decorative, size = 16 }: Look, icon: string, label: string) => ({
  icon,
  width: size,
  className,
  ...(!decorative && { "aria-label": label }),
})

export const AccessIcon = ({ access, ...look }: Look & { readonly access: AccessSummary }) => (
  <Icon {...iconProps(look, ACCESS_MODE_ICONS[access], ACCESS_MODE_LABELS[access])} />
)

export const DisplayTypeIcon = ({ displayType, ...look }: Look & { readonly displayType: LibraryDisplayType }) => (
  <Icon {...iconProps(look, DISPLAY_TYPE_ICONS[displayType], DISPLAY_TYPE_LABELS[displayType])} />
)
