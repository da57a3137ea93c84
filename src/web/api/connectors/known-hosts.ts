import { MEETING_HOST_SUFFIXES } from "#contract/meeting-link/platforms.ts"
import { matchesSuffix, parseHttpUrl, parseUrlSafely } from "#contract/common/url.ts"
import type { ConnectorProvider } from "./connector-provider.ts"

type Hosts = ReadonlyArray<string>

type HostTable<Entry> = Readonly<Partial<Record<ConnectorProvider, Entry>>>

/** The connector owns each of these hosts and all their subdomains. */
export const CONNECTOR_HOST_SUFFIXES = {
  gmail: ["mail.google.com"],
  drive: ["drive.google.com", "docs.google.com"],
  notion: ["notion.so", "www.notion.so", "app.notion.com"],
  hubspot: ["hubspot.com"],
  outreach: ["app.outreach.io"],
  outlook: ["outlook.office.com", "outlook.office365.com"],
  onedrive: ["sharepoint.com", "onedrive.live.com"],
  teams: ["teams.microsoft.com"],
  slack: ["slack.com"],
  atlassian: ["atlassian.net"],
} as const satisfies HostTable<Hosts>

export const CONNECTOR_EXACT_HOSTS = { gamma: ["gamma.app"] } as const satisfies HostTable<Hosts>

interface TenantHosts {
  readonly apex: string
  /** Subdomains of the vendor's own sites, which don't belong to a customer. */
  readonly reservedLabels: ReadonlyArray<string>
}

/** Connectors that give each customer a subdomain of their domain. */
export const CONNECTOR_TENANT_HOSTS = {
  slite: {
    apex: "slite.com",
    reservedLabels: ["api", "assets", "debug", "developers", "download", "internal", "status", "www"],
  },
} as const satisfies HostTable<TenantHosts>

export const SLACK_HOST_SUFFIXES: Hosts = ["slack.com", "app.slack.com"]

/** A cited source becomes a link only on these hosts, or on one of `KNOWN_SOURCE_EXACT_HOSTS`. */
export const KNOWN_SOURCE_HOST_SUFFIXES: Hosts = [
  ...CONNECTOR_HOST_SUFFIXES.gmail,
  ...CONNECTOR_HOST_SUFFIXES.drive,
  ...SLACK_HOST_SUFFIXES,
  "notion.so",
  "app.notion.com",
  ...CONNECTOR_HOST_SUFFIXES.atlassian,
  ...CONNECTOR_HOST_SUFFIXES.hubspot,
  ...CONNECTOR_HOST_SUFFIXES.outreach,
  ...CONNECTOR_HOST_SUFFIXES.outlook,
  ...CONNECTOR_HOST_SUFFIXES.onedrive,
  ...MEETING_HOST_SUFFIXES,
]

export const KNOWN_SOURCE_EXACT_HOSTS: Hosts = CONNECTOR_EXACT_HOSTS.gamma

/** Every connector of the three tables, in their order. */
const PROVIDERS_WITH_HOSTS = Object.keys({
  ...CONNECTOR_HOST_SUFFIXES,
  ...CONNECTOR_EXACT_HOSTS,
  ...CONNECTOR_TENANT_HOSTS,
}) as ReadonlyArray<ConnectorProvider>

const entryOf = <Entry>(table: Readonly<Record<string, Entry>>, slug: string): Entry | undefined =>
  Object.hasOwn(table, slug) ? table[slug] : undefined

export const hostMatchesSuffix = (host: string, suffixes: Hosts): boolean =>
  suffixes.some((suffix) => matchesSuffix(host, suffix))

const tenantApexOf = (host: string, slug: string): string | undefined => {
  const tenants = entryOf<TenantHosts>(CONNECTOR_TENANT_HOSTS, slug)
  const [label, ...domain] = host.split(".")
  return label && tenants?.apex === domain.join(".") && !tenants.reservedLabels.includes(label)
    ? tenants.apex
    : undefined
}

export const isTenantSubdomainHost = (host: string, slug: string): boolean => tenantApexOf(host, slug) !== undefined

/** The most specific of the connector's known hosts that includes this host. */
const knownHostOf = (host: string, slug: string): string | undefined =>
  entryOf<Hosts>(CONNECTOR_EXACT_HOSTS, slug)?.find((exact) => exact === host) ??
  entryOf<Hosts>(CONNECTOR_HOST_SUFFIXES, slug)
    ?.filter((suffix) => matchesSuffix(host, suffix))
    .toSorted((a, b) => b.length - a.length)[0] ??
  tenantApexOf(host, slug)

export const hasKnownConnectorHosts = (slug: string): boolean =>
  PROVIDERS_WITH_HOSTS.some((provider) => provider === slug)

/** Also true for any URL if none of the connector's hosts are known. */
export const urlBelongsToProvider = (url: string, slug: string): boolean => {
  if (!hasKnownConnectorHosts(slug)) return true
  const host = parseUrlSafely(url)?.hostname
  return host !== undefined && knownHostOf(host, slug) !== undefined
}

export const isKnownSourceUrl = (value: unknown): boolean => {
  const host = typeof value === "string" ? parseHttpUrl(value)?.hostname : undefined
  return (
    host !== undefined &&
    (KNOWN_SOURCE_EXACT_HOSTS.includes(host) || hostMatchesSuffix(host, KNOWN_SOURCE_HOST_SUFFIXES))
  )
}

export interface ConnectorHostMatch {
  readonly provider: ConnectorProvider
  /** The matching entry of the table. Unlike the host itself, it never identifies a customer. */
  readonly knownHost: string
}

/** Takes a URL's host name, which is in lower case. */
export const connectorForHost = (host: string): ConnectorHostMatch | null => {
  for (const provider of PROVIDERS_WITH_HOSTS) {
    const knownHost = knownHostOf(host, provider)
    if (knownHost) return { provider, knownHost }
  }
  return null
}
