export const SETTINGS_SECTION_ORDER = [
  "general",
  "meetings",
  "live-call-suggestions",
  "skills",
  "connectors",
  "assistants",
  "personality",
  "organization-general",
  "members",
  "llm-usage",
] as const

/** The sections that a link may name. */
export const ROUTABLE_SETTINGS_SECTIONS = [...SETTINGS_SECTION_ORDER, "developer"] as const

export type RoutableSettingsSection = (typeof ROUTABLE_SETTINGS_SECTIONS)[number]

/** Ids that old links still carry. */
export const LEGACY_SETTINGS_SECTION_IDS: ReadonlyMap<string, RoutableSettingsSection> = new Map([
  ["orvo-mcp", "assistants"],
])

export const DEFAULT_SETTINGS_SECTION = "general"
export const CONNECTORS_SECTION = "connectors"

/** Also shown outside the dialog, as the tabs of the customize page. */
export const CUSTOMIZE_SECTIONS = ["skills", "connectors", "assistants", "personality"] as const

export const isRoutableSettingsSection = (id: string): id is RoutableSettingsSection =>
  ROUTABLE_SETTINGS_SECTIONS.some((routable) => routable === id)

export const normalizeSettingsSectionId = (id: string): RoutableSettingsSection | undefined =>
  isRoutableSettingsSection(id) ? id : LEGACY_SETTINGS_SECTION_IDS.get(id)
