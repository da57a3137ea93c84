import type { ComponentType } from "react"
import { CUSTOMIZE_SECTIONS, SETTINGS_SECTION_ORDER } from "./section-ids.ts"

export interface SettingsSection {
  readonly id: string
  readonly label: string
  readonly icon: string
  readonly component: ComponentType
  /** Places a section that the fixed order doesn't know. */
  readonly order?: number
}

export type SettingsNavPersona = "standard" | "team-admin" | "team-member"

export interface SettingsNavGroup {
  readonly id: string
  /** Null for the last group, of the sections that belong to no other. */
  readonly label: string | null
  readonly sections: ReadonlyArray<SettingsSection>
}

interface GroupRule {
  readonly id: string
  readonly label: string
  readonly sectionIds: ReadonlyArray<string>
}

const COMMON_GROUPS: ReadonlyArray<GroupRule> = [
  { id: "you", label: "You", sectionIds: ["general"] },
  { id: "calls", label: "Calls", sectionIds: ["meetings", "live-call-suggestions"] },
  { id: "customize", label: "Customize", sectionIds: CUSTOMIZE_SECTIONS },
]

export const SETTINGS_NAV_GROUPS: Record<SettingsNavPersona, ReadonlyArray<GroupRule>> = {
  standard: [...COMMON_GROUPS, { id: "plan", label: "Plan", sectionIds: ["llm-usage"] }],
  "team-admin": [
    ...COMMON_GROUPS,
    { id: "organization", label: "Organization", sectionIds: ["organization-general", "members", "llm-usage"] },
  ],
  "team-member": [...COMMON_GROUPS, { id: "team", label: "Team", sectionIds: ["members", "llm-usage"] }],
}

export const orderSettingsSections = (sections: ReadonlyArray<SettingsSection>): ReadonlyArray<SettingsSection> => [
  ...SETTINGS_SECTION_ORDER.flatMap((id) => sections.find((section) => section.id === id) ?? []),
  ...sections
    .filter((section) => !SETTINGS_SECTION_ORDER.some((id) => id === section.id))
    .toSorted((one, other) => (one.order ?? 0) - (other.order ?? 0)),
]

const isGroupedForAnyone = ({ id }: SettingsSection): boolean =>
  Object.values(SETTINGS_NAV_GROUPS).some((groups) => groups.some(({ sectionIds }) => sectionIds.includes(id)))

/** Leaves out a section that is in no group of this persona but in one of another's. */
export const groupSettingsSections = (
  sections: ReadonlyArray<SettingsSection>,
  persona: SettingsNavPersona = "standard",
): ReadonlyArray<SettingsNavGroup> =>
  [
    ...SETTINGS_NAV_GROUPS[persona].map(({ id, label, sectionIds }) => ({
      id,
      label,
      sections: sections.filter((section) => sectionIds.includes(section.id)),
    })),
    { id: "rest", label: null, sections: sections.filter((section) => !isGroupedForAnyone(section)) },
  ].filter((group) => group.sections.length > 0)
