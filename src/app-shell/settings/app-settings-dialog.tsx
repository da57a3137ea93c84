import { useCurrentPersona } from "#web/account/team-persona.ts"
import { SettingsModal, type SettingsModalProps } from "#web/settings/settings-modal.tsx"
import { PlainConnectorDetail, useSettingsSections } from "./settings-sections.tsx"

/** The settings dialog with this app's panes, grouped for the signed-in user's place in a team. */
export const AppSettingsDialog = (
  props: Pick<SettingsModalProps, "open" | "onOpenChange" | "initialSection" | "detailRequest">,
) => {
  const persona = useCurrentPersona()
  return (
    <SettingsModal
      {...props}
      sections={useSettingsSections()}
      defaultDetailContent={PlainConnectorDetail}
      navPersona={persona.kind === "team" ? `team-${persona.role}` : "standard"}
    />
  )
}
