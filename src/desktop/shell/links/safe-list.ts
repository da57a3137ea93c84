import { MEETING_HOST_SUFFIXES } from "#contract/meeting-link/platforms.ts"
import { matchesSuffix } from "#contract/common/url.ts"
import { desktopConfig, HOW_TO_ASK_CONSENT_URL } from "../desktop-config.ts"
import { IDENTITY_SHARED_DOMAIN } from "../web-views/outside-hosts.ts"
import {
  ASSISTANT_DIRECTORY_HOSTS,
  CHAT_OAUTH_HOSTS,
  CONNECTOR_CITATION_EXACT_HOSTS,
  CONNECTOR_CITATION_HOSTS,
  CONNECTOR_OAUTH_EXACT_HOSTS,
  CONNECTOR_OAUTH_HOSTS,
} from "./connector-hosts.ts"

export type SafeListEntry =
  | { readonly kind: "exact"; readonly host: string }
  | { readonly kind: "suffix"; readonly suffix: string }

const exactly = (host: string): SafeListEntry => ({ kind: "exact", host: host.toLowerCase() })
const withSubdomains = (suffix: string): SafeListEntry => ({ kind: "suffix", suffix: suffix.toLowerCase() })

const consentHostEntries = (): ReadonlyArray<SafeListEntry> => {
  const page = URL.parse(HOW_TO_ASK_CONSENT_URL)
  return page ? [exactly(page.hostname)] : []
}

/** The hosts that open in the system browser without a confirmation. */
export const SAFE_LIST: ReadonlyArray<SafeListEntry> = [
  ...[
    desktopConfig.productDomain,
    ...MEETING_HOST_SUFFIXES,
    desktopConfig.makerDomain,
    ...CONNECTOR_OAUTH_HOSTS,
    ...CHAT_OAUTH_HOSTS,
    ...CONNECTOR_CITATION_HOSTS,
    ...ASSISTANT_DIRECTORY_HOSTS,
  ].map(withSubdomains),
  ...[...CONNECTOR_OAUTH_EXACT_HOSTS, ...CONNECTOR_CITATION_EXACT_HOSTS].map(exactly),
  ...consentHostEntries(),
]

/** Anyone can register a tenant with the identity service, so a build that knows its own tenant trusts no other. */
export const authSafeListEntry = (auth0Domain: string): SafeListEntry =>
  auth0Domain === "" ? withSubdomains(IDENTITY_SHARED_DOMAIN) : exactly(auth0Domain)

/** The host name is in lower case and without a port. */
export const hostMatchesSafeList = (hostname: string, entries: ReadonlyArray<SafeListEntry>): boolean =>
  entries.some((entry) => (entry.kind === "exact" ? hostname === entry.host : matchesSuffix(hostname, entry.suffix)))
