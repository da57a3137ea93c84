import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { parseHttpUrl } from "#contract/common/url.ts"
import { connectorProviderLabel } from "#web/api/connectors/connector-provider.ts"
import { connectorForHost, type ConnectorHostMatch } from "#web/api/connectors/known-hosts.ts"
import type { DataSourceStatus } from "#web/connectors/data-sources/data-source-status.ts"

export const CONNECT_OFFER_COOLDOWN_MS = 600_000

export interface ConnectOffer extends ConnectorHostMatch {
  readonly host: string
}

export interface OfferContext {
  readonly statusOf: (provider: string) => DataSourceStatus
  readonly isSuppressed: (provider: string) => boolean
  readonly shownAt: (provider: string) => number | null
  readonly now: number
}

const LINK = /https?:\/\/[^\s<>"'`)\]]+/gi

const isOfferable = ({ connected, documentType, orgApproval, requiresOrganizationApproval }: DataSourceStatus) =>
  documentType && !connected && (!requiresOrganizationApproval || orgApproval?.state === "confirmed")

/** One offer for each connector that could read a link of the text, in the order of their first links. */
export const findConnectOffers = (pasted: string, context: OfferContext): ReadonlyArray<ConnectOffer> => {
  const linked = new Map<string, ConnectOffer>()
  for (const link of pasted.match(LINK) ?? []) {
    const host = parseHttpUrl(link)?.hostname ?? ""
    const match = connectorForHost(host)
    if (match && !linked.has(match.provider)) linked.set(match.provider, { ...match, host })
  }
  return [...linked.values()].filter(
    ({ provider }) =>
      isOfferable(context.statusOf(provider)) &&
      !context.isSuppressed(provider) &&
      context.now - (context.shownAt(provider) ?? -Infinity) >= CONNECT_OFFER_COOLDOWN_MS,
  )
}

export const connectOfferQuestion = (provider: string): string =>
  `Connect ${connectorProviderLabel(provider)} so ${PRODUCT_NAME} can read this link?`
