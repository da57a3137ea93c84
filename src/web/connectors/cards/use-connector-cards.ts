import { useCallback } from "react"
import { currentUserAtom } from "#web/account/current-user.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useCalendarConnection } from "../calendar/use-calendar-connection.ts"
import { useChatConnectionStatus } from "../chat/use-chat-connection-status.ts"
import { useDataSourceCatalog } from "../data-sources/use-data-source-catalog.ts"
import type { DataSourceConnections } from "../data-sources/use-data-source-connections.ts"
import { googleCalendarCard, outlookCalendarCard } from "./calendar-cards.ts"
import { type OpenDetail, orderConnectorCards } from "./connector-card-model.ts"
import { dataSourceCard, slackFallbackCard } from "./data-source-cards.ts"
import { refreshOutcome } from "./use-connector-status-refresh.ts"

interface Options {
  readonly onOpenDetail: OpenDetail
  readonly dataSources: DataSourceConnections
  readonly onConnectFailure?: (name: string, text: string) => void
}

/** One card for each calendar that the user is offered and each connector of the catalogue, the linked ones first. */
export const useConnectorCards = ({ onOpenDetail: openDetail, dataSources, onConnectFailure }: Options) => {
  const user = useQuery(currentUserAtom)
  const catalog = useDataSourceCatalog()
  const calendar = useCalendarConnection()
  const slack = useChatConnectionStatus("slack")
  const { google, microsoft, offered } = calendar
  const { isVerifying, statusUnconfirmed } = dataSources

  const connectWithFailureToast = async (provider: string, name: string) => {
    const outcome = await dataSources.connect(provider)
    if (outcome._tag === "failure") onConnectFailure?.(name, outcome.error)
  }
  const slackWorkspaceInstalled = slack.status?.workspaceInstalled === true
  const cards = [
    offered.includes("google-calendar") ? googleCalendarCard(google, openDetail) : null,
    offered.includes("microsoft-outlook") ? outlookCalendarCard(microsoft, openDetail) : null,
    ...catalog.connectors.map((entry) =>
      dataSourceCard({
        entry,
        status: dataSources.statusByProvider(entry.provider),
        isVerifying,
        statusUnconfirmed,
        slackWorkspaceInstalled,
        connect: (provider, name) => void connectWithFailureToast(provider, name),
        openDetail,
      }),
    ),
    catalog.connectors.some(({ provider }) => provider === "slack")
      ? null
      : slackFallbackCard({
          isConnected: slackWorkspaceInstalled && slack.status?.userConnected === true,
          disabled: statusUnconfirmed || slack.error !== null,
          openDetail,
        }),
  ].filter((card) => card !== null)

  const { refresh: refreshCatalog } = catalog
  const { refresh: refreshDataSources } = dataSources
  const { refresh: refreshGoogle } = google
  const { refresh: refreshSlack } = slack
  const refresh = useCallback(() => {
    for (const refreshOne of [refreshCatalog, refreshDataSources, refreshGoogle, refreshSlack]) refreshOne()
  }, [refreshCatalog, refreshDataSources, refreshGoogle, refreshSlack])

  const incomplete =
    statusUnconfirmed ||
    catalog.failed ||
    (calendar.statusUnavailable && !calendar.isInitialLoading) ||
    slack.error !== null
  const isReading = catalog.isLoading || dataSources.isLoading || google.isLoading || slack.loading

  return {
    cards: orderConnectorCards(cards),
    isInitialLoading:
      user.isLoading ||
      [catalog, google, microsoft, dataSources, slack].some((read) => read.isInitialLoading) ||
      (!calendar.flagsReady && calendar.loginProvider !== "google"),
    reads: { incomplete, outcome: refreshOutcome(isReading, incomplete), refresh },
    outlook: {
      outcome: refreshOutcome(microsoft.isLoading, microsoft.connection === "unavailable"),
      refresh: calendar.microsoftStatusEnabled ? microsoft.refresh : null,
    },
    actionErrors: { google: google.actionError, outlook: microsoft.actionError },
  }
}
