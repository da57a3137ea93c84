import { useMemo } from "react"
import { CONNECTOR_DETAIL_CONTENT, DefaultConnectorDetail } from "#web/connectors/detail/detail-content.tsx"
import { ConnectorRequestCard } from "#web/connectors/directory/connector-request-card.tsx"
import { ConnectorsDirectoryWithDetail } from "#web/settings/connectors-directory-with-detail.tsx"
import { SettingsSectionHostContext, useSettingsSectionHost } from "#web/settings/section-host.ts"
import { CONNECTORS_SECTION } from "#web/settings/section-ids.ts"
import type { SettingsSection } from "#web/settings/section-registry.ts"
import { useConnectorDetail } from "#web/settings/use-connector-detail.ts"
import { CustomizeSectionPanel } from "./customize-section-panel.tsx"

/** Shows the connectors' settings pane. A card opens its detail inside the tab. */
export const CustomizeConnectorsTab = ({ sections }: { readonly sections: ReadonlyArray<SettingsSection> }) => {
  const { scrollToTop } = useSettingsSectionHost()
  const { back, detail, open } = useConnectorDetail()
  const host = useMemo(() => ({ scrollToTop, openConnectorDetail: open }), [scrollToTop, open])
  return (
    <SettingsSectionHostContext value={host}>
      <ConnectorsDirectoryWithDetail
        detail={detail}
        onBack={back}
        directory={
          <>
            <CustomizeSectionPanel sections={sections} id={CONNECTORS_SECTION} />
            {/* Hidden until the directory has loaded, because its cards would push this one down. */}
            <ConnectorRequestCard className="mt-8 hidden sm:max-w-80 [[aria-busy=false]+&]:flex" />
          </>
        }
        detailContentByProvider={CONNECTOR_DETAIL_CONTENT}
        defaultDetailContent={DefaultConnectorDetail}
      />
    </SettingsSectionHostContext>
  )
}
