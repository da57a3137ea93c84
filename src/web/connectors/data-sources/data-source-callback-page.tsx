/*
 * Takes in the return from a data source's consent page. The route sorts the query parameters
 * first: an organisation approval goes to a redirect or an outcome page, an unknown shape to a
 * failure screen, and the rest to a page that runs `finishDataSourceReturn` and renders its
 * ending. That page also reads the connection statuses, because an error in the query can mean a
 * refusal or a missing approval.
 */
import { useEffect } from "react"
import { isProviderSlugShape } from "#contract/shell/navigation.ts"
import { ConnectionReceivedScreen } from "#web/account/connection-received-screen.tsx"
import { connectorProviderLabel, isConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import { type CallbackParams, classifyOAuthCallback } from "#web/base/oauth-callback.ts"
import { ApprovalNeededPage } from "../approval/approval-needed-page.tsx"
import { OrgApprovalOutcomePage, OrgApprovalRedirect, orgApprovalRoutes } from "../approval/approval-outcome-page.tsx"
import { isApprovalNeededDenial } from "../approval/approval-rules.ts"
import { CONNECTION_NOT_COMPLETED_MESSAGE, TAKING_LONGER_MESSAGE } from "../oauth/callback-messages.ts"
import { ConnectingPage, ConnectionFailedPage } from "../oauth/callback-screens.tsx"
import { useOAuthReturn } from "../oauth/use-oauth-return.ts"
import { finishDataSourceReturn } from "./data-source-return.ts"
import { useDataSourceConnections } from "./use-data-source-connections.ts"

const UnexpectedCallbackShapePage = ({ provider }: { readonly provider: string | null }) => {
  // Logged in an effect that depends on the provider, so a rerender doesn't repeat the warning.
  useEffect(() => {
    const annotations = { provider: provider ?? "unknown" }
    console.warn("data-source OAuth callback: rejected code+consent (unknown) response shape", annotations)
  }, [provider])
  return <ConnectionFailedPage message={CONNECTION_NOT_COMPLETED_MESSAGE} />
}

interface PageProps {
  readonly provider: string | null
  readonly search: CallbackParams
}

const DataSourceCallbackPage = ({ provider, search }: PageProps) => {
  const { completeConnection, isInitialLoading, statusByProvider, statusUnconfirmed } = useDataSourceConnections()
  const label = provider ? connectorProviderLabel(provider) : "data source"
  const view = useOAuthReturn(() => finishDataSourceReturn(provider, search, completeConnection), {
    message: TAKING_LONGER_MESSAGE,
    log: () => console.warn("data-source OAuth callback: same-tab exchange timed out", { provider }),
  })

  // This ending doesn't depend on the statuses, so it is checked before the wait for them.
  if (view.kind === "received") return <ConnectionReceivedScreen message={view.message} />
  // Only the statuses tell a refusal from a missing approval.
  if (view.kind === "waiting" || isInitialLoading) return <ConnectingPage label={label} />
  // A provider without a known status gets `DISCONNECTED_DATA_SOURCE_STATUS`, which says that
  // approval is required. `statusUnconfirmed` goes along so that this assumption isn't taken for a
  // fact.
  if (provider && isApprovalNeededDenial(search.error, { ...statusByProvider(provider), statusUnconfirmed })) {
    return <ApprovalNeededPage provider={provider} providerLabel={label} />
  }
  return <ConnectionFailedPage message={view.message} />
}

/** Where a data source's consent page returns to, after a user's authorization or an admin's approval. */
export const DataSourceCallbackRoute = ({ provider: slug, search }: PageProps & { readonly provider: string }) => {
  // A slug of the wrong shape becomes null, and `finishDataSourceReturn` fails on null before it
  // relays or exchanges anything.
  const provider = isProviderSlugShape(slug) ? slug : null
  const callback = classifyOAuthCallback(search)
  if (callback.kind === "org_approval") {
    const routes = orgApprovalRoutes(slug)
    const providerLabel = isConnectorProvider(slug) ? connectorProviderLabel(slug) : "this data source"
    return routes ? (
      <OrgApprovalRedirect outcome={callback.outcome} routes={routes} search={search} />
    ) : (
      <OrgApprovalOutcomePage outcome={callback.outcome} providerLabel={providerLabel} search={search} />
    )
  }
  if (callback.kind === "unknown") return <UnexpectedCallbackShapePage provider={provider} />
  // Another code or error remounts the page, so the ending of one return isn't kept for the next.
  // Slug `gong` with code `abc` gives the key `gong abc`; without a code the error takes its
  // place.
  return <DataSourceCallbackPage key={`${slug} ${search.code || search.error}`} provider={provider} search={search} />
}
