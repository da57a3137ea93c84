/*
 * Fills the shared settings modal with what this app supplies: the sections, the connectors'
 * detail content and request card, and the persona for the navigation. The caller decides through
 * the props whether it is open and where it starts.
 */
import { CONNECTOR_DETAIL_CONTENT, DefaultConnectorDetail } from "#web/connectors/detail/detail-content.tsx"
import { ConnectorRequestCard } from "#web/connectors/directory/connector-request-card.tsx"
import { SettingsModal, type SettingsModalProps } from "#web/settings/settings-modal.tsx"
import { useSettingsSections } from "./settings-sections.tsx"
import { useCloseOnBack } from "./use-close-on-back.ts"
import { useNavPersona } from "./use-nav-persona.ts"

/** The settings dialog with this app's panes, grouped by the signed-in user's role in a team. */
export const AppSettingsDialog = (
  props: Pick<SettingsModalProps, "open" | "onOpenChange" | "initialSection" | "detailRequest">,
) => {
  // This closes the dialog through the shared modal state, not through `onOpenChange`, so `open`
  // has to come from that state.
  useCloseOnBack()
  return (
    <SettingsModal
      {...props}
      sections={useSettingsSections()}
      detailContentByProvider={CONNECTOR_DETAIL_CONTENT}
      defaultDetailContent={DefaultConnectorDetail}
      connectorRequestCard={
        <ConnectorRequestCard className="gap-2 p-3 max-md:flex-row max-md:flex-wrap max-md:justify-between max-md:py-2" />
      }
      navPersona={useNavPersona()}
    />
  )
}
