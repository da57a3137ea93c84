import { useMemo } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { useFeatureFlag } from "#web/base/flags/use-feature-flag.ts"
import type { ConnectorDetailProps } from "#web/settings/connectors-directory-with-detail.tsx"
import { GeneralSection } from "#web/settings/general-section.tsx"
import type { RoutableSettingsSection } from "#web/settings/section-ids.ts"
import type { SettingsSection } from "#web/settings/section-registry.ts"
import { PlainPane } from "../plain/not-available.tsx"

const plain = (id: RoutableSettingsSection, label: string, icon: string, purpose: string): SettingsSection => ({
  id,
  label,
  icon,
  component: () => <PlainPane title={label} icon={icon} purpose={purpose} />,
})

/** Every section with its pane. */
const settingsSections: ReadonlyArray<SettingsSection> = [
  { id: "general", label: "Profile", icon: "ph:user", component: GeneralSection },
  plain(
    "meetings",
    "Meetings",
    isDesktopApp() ? "ph:calendar-blank" : "ph:video-camera",
    `Which meetings ${PRODUCT_NAME} joins and records.`,
  ),
  plain("live-call-suggestions", "Live call suggestions", "ph:lightbulb", "Which suggestions you get during a call."),
  plain("skills", "Skills", "ph:file-text", `Instructions that ${PRODUCT_NAME} follows for recurring work.`),
  plain("connectors", "Connectors", "ph:plugs", `The tools and calendars that ${PRODUCT_NAME} can use.`),
  plain("assistants", "Assistants", "ph:sparkle", `Other assistants that can connect to ${PRODUCT_NAME}.`),
  plain("personality", "Personality", "ph:sliders-horizontal", `How ${PRODUCT_NAME} sounds when it answers.`),
  plain("organization-general", "General", "ph:buildings", "Your organization's name."),
  { ...plain("members", "Team", "ph:users", "Your team's members and invitations."), order: 20 },
  plain("llm-usage", "LLM Usage", "ph:chart-bar", "Tokens, requests and their cost."),
  { ...plain("developer", "Developer", "ph:code", "Tools for resetting your account's state."), order: 99 },
]

/** The sections whose flag, if they have one, is on. */
export const useSettingsSections = (): ReadonlyArray<SettingsSection> => {
  const hasSuggestions = useFeatureFlag(FEATURE_FLAGS.ON_CALL_ACTIONS_ENABLED)
  const hasUsage = useFeatureFlag(FEATURE_FLAGS.ENABLE_USAGE_SETTINGS_PAGE)
  const hasDeveloper = useFeatureFlag(FEATURE_FLAGS.ENABLE_USER_STATE_RESET)
  return useMemo(() => {
    const flags: Readonly<Record<string, boolean>> = {
      "live-call-suggestions": hasSuggestions,
      "llm-usage": hasUsage,
      developer: hasDeveloper,
    }
    return settingsSections.filter(({ id }) => flags[id] ?? true)
  }, [hasSuggestions, hasUsage, hasDeveloper])
}

export const PlainConnectorDetail = ({ provider, onBack }: ConnectorDetailProps) => (
  <PlainPane title="Connector" icon="ph:plugs" purpose={`The connection to ${provider}, and what it may do.`}>
    <Button variant="outline" onClick={onBack}>
      All connectors
    </Button>
  </PlainPane>
)
