/*
 * Shows suggested connectors as rows whose state combines the user's connection statuses with the
 * attempts begun on this card. Until statuses have been confirmed once, it draws a skeleton or a
 * notice with a retry. Starting a row stores a mark for that suggestion and provider, and when a
 * confirmed read reports the provider connected, the mark credits the connection to this
 * suggestion.
 */
import { useEffect, useEffectEvent, useState } from "react"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import type { ConnectorSuggestionAction } from "#web/api/actions/action-records.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { claimDataSourceCompletion } from "#web/connectors/data-sources/completion-marks.ts"
import { useDataSourceConnections } from "#web/connectors/data-sources/use-data-source-connections.ts"
import { useConnectorSuggestionOutcome } from "../../thread/use-connector-suggestion-outcome.ts"
import { CARD_WIDTH } from "../card-parts.tsx"
import { useReportOnce } from "../use-report-once.ts"
import type { ConnectRowState } from "./connect-row.tsx"
import { ConnectRowsList } from "./connect-rows-list.tsx"
import { ListCardSkeleton } from "./list-card-skeleton.tsx"
import { startedMark, useConnectAttempts } from "./use-connect-attempts.ts"

interface ConnectorSuggestionCardProps {
  readonly action: ConnectorSuggestionAction
  /** Without it, Close only hides the card until it is mounted again. */
  readonly onDismiss?: (() => void) | undefined
}

/** The tools that the assistant recommends, each with the button that connects it. */
export const ConnectorSuggestionCard = ({ action, onDismiss }: ConnectorSuggestionCardProps) => {
  const { family, kind, rows, status, suggestionId, title } = action
  const { connect, isLoading, refresh, statusByProvider, statusUnconfirmed } = useDataSourceConnections()
  const { connecting, start, stopWaiting } = useConnectAttempts(suggestionId, connect)
  const recordOutcome = useConnectorSuggestionOutcome()
  const [isClosed, setClosed] = useState(false)

  // A later read that fails keeps the last statuses, so the rows stay once they have been drawn.
  const [hasStatuses, setHasStatuses] = useState(false)
  // Set during render, so React renders again before drawing the children; the check on
  // hasStatuses stops a loop.
  if (!hasStatuses && !statusUnconfirmed) setHasStatuses(true)

  const about = { suggestionId, family, kind }
  // The key stays null until the statuses are in, so a skeleton or a failure notice isn't reported
  // as a presentation.
  useReportOnce("connector_suggestion", status === "pending" && !isClosed && hasStatuses ? suggestionId : null, () =>
    getAnalytics().trackEvent("connector.suggestion.presented", {
      ...about,
      connectors: rows.map(({ provider }) => provider),
    }),
  )

  const creditConnections = useEffectEvent((statusOf: typeof statusByProvider) => {
    for (const { provider } of rows) {
      const started = startedMark(suggestionId, provider)
      // Being connected isn't enough: a provider without a mark wasn't begun from this suggestion
      // and earns it no credit.
      if (!statusOf(provider).connected || !started.read()) continue
      if (!claimDataSourceCompletion(`connector-suggestion:${suggestionId}`, provider)) continue
      // Cleared before reporting, so a later change of the statuses finds no mark to credit again.
      started.write(null)
      getAnalytics().trackEvent("connector.suggestion.connected", { ...about, connector: provider })
      void recordOutcome(suggestionId, { outcome: "connected", provider })
    }
  })
  useEffect(() => {
    if (!statusUnconfirmed) creditConnections(statusByProvider)
  }, [statusByProvider, statusUnconfirmed])

  // Stays below the hooks, so their order holds and a connection that finishes after closing is
  // still credited while the card is mounted.
  if (isClosed || status === "dismissed") return null
  if (!hasStatuses) {
    return isLoading ? (
      <ListCardSkeleton rowCount={rows.length} />
    ) : (
      <FailureNotice className={CARD_WIDTH} onRetry={refresh}>
        Couldn't check your connections.
      </FailureNotice>
    )
  }

  // The first match wins: a provider that needs reauthorization shows as connecting while its
  // attempt runs, and connected beats both.
  const stateOf = (provider: string): ConnectRowState => {
    const { connected, needsReauth } = statusByProvider(provider)
    if (connected) return "connected"
    if (connecting.has(provider)) return "connecting"
    return needsReauth ? "needs_reauth" : "pending"
  }
  return (
    <ConnectRowsList
      title={title}
      rows={rows.map(({ provider, reason }) => ({ provider, reason, state: stateOf(provider) }))}
      onConnect={(provider) => void start(provider)}
      onConnectEnd={stopWaiting}
      onClose={onDismiss ?? (() => setClosed(true))}
    />
  )
}
