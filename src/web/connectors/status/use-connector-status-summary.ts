import { CONNECTORS_SECTION } from "#web/settings/section-ids.ts"
import { useSettingsModalActions } from "#web/settings/settings-modal-state.ts"
import type { ConnectorCardModel, OpenDetail } from "../cards/connector-card-model.ts"
import { useConnectorCards } from "../cards/use-connector-cards.ts"
import { useConnectorStatusRefresh } from "../cards/use-connector-status-refresh.ts"
import { useDataSourceConnections } from "../data-sources/use-data-source-connections.ts"

/** Where the rows lead, for a window that has no settings dialog of its own. */
export interface ConnectorStatusTargets {
  readonly openDetail: OpenDetail
  readonly openDirectory: () => void
}

export interface ConnectorStatusRow extends Pick<ConnectorCardModel, "icon" | "id" | "name"> {
  readonly state: "connected" | "auth_failed"
  readonly open: () => void
}

export type ConnectorStatusSummary =
  | { readonly status: "loading" }
  | {
      readonly status: "ready"
      readonly rows: ReadonlyArray<ConnectorStatusRow>
      readonly needsReconnectCount: number
      /** A read failed, so rows may be missing. */
      readonly unavailable: boolean
    }

export const connectorStatusRows = (
  cards: ReadonlyArray<ConnectorCardModel>,
  fallbackOpen: () => void,
): ReadonlyArray<ConnectorStatusRow> =>
  cards.flatMap(({ disabled, icon, id, name, onOpenDetail, state }) =>
    disabled || state === "not_connected" ? [] : [{ id, name, icon, state, open: onOpenDetail ?? fallbackOpen }],
  )

/** The user's linked connectors, for a menu. It doesn't have them verified, and reads them at most twice a minute. */
export const useConnectorStatusSummary = (targets?: ConnectorStatusTargets): ConnectorStatusSummary => {
  const { openConnectorDetail, openSettings } = useSettingsModalActions()
  const { cards, isInitialLoading, outlook, reads } = useConnectorCards({
    onOpenDetail: targets?.openDetail ?? openConnectorDetail,
    dataSources: useDataSourceConnections(),
  })
  useConnectorStatusRefresh("reads", reads, "unlessFresh")
  useConnectorStatusRefresh("outlook", outlook, "unlessFresh")

  if (isInitialLoading) return { status: "loading" }
  const rows = connectorStatusRows(cards, targets?.openDirectory ?? (() => openSettings(CONNECTORS_SECTION)))
  const needsReconnectCount = rows.filter(({ state }) => state === "auth_failed").length
  return { status: "ready", rows, needsReconnectCount, unavailable: reads.incomplete }
}
