/*
 * Builds the list of settings sections and hides those whose feature flag is off. The general pane
 * is imported directly, while the others are loaded on demand behind a spinner. The list is fixed
 * when the module loads, including the choice between the desktop and the browser pane for
 * meetings; the flags are applied later, in the hook.
 */
import { type ComponentType, useMemo } from "react"
import { CenteredSpinner } from "#design-system/status/centered-spinner.tsx"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { useFeatureFlag } from "#web/base/flags/use-feature-flag.ts"
import { GeneralSection } from "#web/settings/general-section.tsx"
import type { SettingsSection } from "#web/settings/section-registry.ts"

/**
 * Call this at module level only: a component created during a render would be a new type each
 * time, and React would remount the pane and lose what was typed into it.
 */
const paneOnDemand = (load: () => Promise<ComponentType>) => componentOnDemand(load, <CenteredSpinner />)

/**
 * The browser's pane. It shares the id "meetings" with the desktop pane, so links to the section
 * work in both.
 */
const MeetingsSection = paneOnDemand(
  async () => (await import("#web/meetings/settings/meetings-section.tsx")).MeetingsSection,
)
/**
 * Replaces the browser's pane when `isDesktopApp()` is true as this module loads; a later change
 * of that answer would have no effect.
 */
const DesktopMeetingsSection = paneOnDemand(
  async () => (await import("#web/meetings/settings/desktop-meetings-section.tsx")).DesktopMeetingsSection,
)
const LiveCallSuggestionsSection = paneOnDemand(
  async () => (await import("#web/meetings/settings/live-call-suggestions-section.tsx")).LiveCallSuggestionsSection,
)
const ConnectorsSection = paneOnDemand(
  async () => (await import("#web/connectors/directory/connectors-section.tsx")).ConnectorsSection,
)
const AssistantsPane = paneOnDemand(
  async () => (await import("#web/connectors/assistants/assistants-pane.tsx")).AssistantsPane,
)
const SkillsSettingsSection = paneOnDemand(
  async () => (await import("#web/skills/skills-settings-section.tsx")).SkillsSettingsSection,
)
const PersonalityPane = paneOnDemand(
  async () => (await import("#web/settings/personality/personality-pane.tsx")).PersonalityPane,
)
const OrganizationNameSection = paneOnDemand(
  async () => (await import("#web/team/organization/organization-name-section.tsx")).OrganizationNameSection,
)
const MembersSection = paneOnDemand(async () => (await import("#web/team/members/members-section.tsx")).MembersSection)
const UsageSettingsSection = paneOnDemand(
  async () => (await import("#web/settings/usage/usage-settings-section.tsx")).UsageSettingsSection,
)
const DeveloperPane = paneOnDemand(
  async () => (await import("#web/settings/developer/developer-pane.tsx")).DeveloperPane,
)

/** Every section with its pane. */
const settingsSections: ReadonlyArray<SettingsSection> = [
  { id: "general", label: "Profile", icon: "ph:user", component: GeneralSection },
  isDesktopApp()
    ? { id: "meetings", label: "Meetings", icon: "ph:calendar-blank", component: DesktopMeetingsSection }
    : { id: "meetings", label: "Meetings", icon: "ph:video-camera", component: MeetingsSection },
  {
    id: "live-call-suggestions",
    label: "Live call suggestions",
    icon: "ph:lightbulb",
    component: LiveCallSuggestionsSection,
  },
  { id: "skills", label: "Skills", icon: "ph:file-text", component: SkillsSettingsSection },
  { id: "connectors", label: "Connectors", icon: "ph:plugs", component: ConnectorsSection },
  { id: "assistants", label: "Assistants", icon: "ph:sparkle", component: AssistantsPane },
  { id: "personality", label: "Personality", icon: "ph:sliders-horizontal", component: PersonalityPane },
  { id: "organization-general", label: "General", icon: "ph:buildings", component: OrganizationNameSection },
  { id: "members", label: "Team", icon: "ph:users", component: MembersSection, order: 20 },
  { id: "llm-usage", label: "LLM Usage", icon: "ph:chart-bar", component: UsageSettingsSection },
  { id: "developer", label: "Developer", icon: "ph:code", component: DeveloperPane, order: 99 },
]

/** The sections whose flag, if they have one, is on. */
export const useSettingsSections = (): ReadonlyArray<SettingsSection> => {
  // All the flags are read on each render, before any filtering, because hooks must run in the
  // same order every time.
  const hasSuggestions = useFeatureFlag(FEATURE_FLAGS.ON_CALL_ACTIONS_ENABLED)
  const hasUsage = useFeatureFlag(FEATURE_FLAGS.ENABLE_USAGE_SETTINGS_PAGE)
  const hasDeveloper = useFeatureFlag(FEATURE_FLAGS.ENABLE_USER_STATE_RESET)
  // The array keeps its identity until a flag changes, so a render alone does not look like a new
  // list to the modal.
  return useMemo(() => {
    // The keys must equal the section ids. A misspelled key would match no section, and the
    // section it was meant for would be shown regardless of its flag.
    const flags: Readonly<Record<string, boolean>> = {
      "live-call-suggestions": hasSuggestions,
      "llm-usage": hasUsage,
      developer: hasDeveloper,
    }
    // With the usage flag off, "llm-usage" yields false and is dropped, while "skills" has no
    // entry and falls back to true. `||` in place of `??` would turn that false into true as well.
    return settingsSections.filter(({ id }) => flags[id] ?? true)
  }, [hasSuggestions, hasUsage, hasDeveloper])
}
