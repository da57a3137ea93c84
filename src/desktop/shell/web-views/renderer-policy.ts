import { createHash } from "node:crypto"
import {
  FEATURE_FLAG_DOMAIN,
  ICON_DATA_HOSTS,
  IDENTITY_SHARED_DOMAIN,
  INTERCOM,
  LIVEKIT_DOMAIN,
  VIDEO_EMBED_HOSTS,
} from "./outside-hosts.ts"

/** The overlay page has no network access; it communicates only with the main process. */
export const OVERLAY_CSP =
  "default-src 'none'; script-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data:; " +
  "font-src 'self' data:; connect-src 'none'; object-src 'none'; base-uri 'none'; form-action 'none'; frame-src 'none';"

const SCRIPT = /<script\b([^>]*)>([\s\S]*?)<\/script>/gi

/** The page may run only its own inline scripts, so the policy lists the hash of each. */
export const inlineScriptCspHashes = (html: string): ReadonlyArray<string> =>
  [...html.matchAll(SCRIPT)]
    .filter(([, attributes = "", text = ""]) => !/src\s*=/i.test(attributes) && text.trim() !== "")
    // The HTML parser normalises line ends before the browser hashes the text.
    .map(([, , text = ""]) => text.replace(/\r\n?/g, "\n"))
    .map((text) => `'sha256-${createHash("sha256").update(text, "utf8").digest("base64")}'`)

const SELF = "'self'"
const originOf = (host: string) => `https://${host}`
const under = (domain: string) => `https://*.${domain}`
const socketsUnder = (domain: string) => `wss://*.${domain}`

/** The policy of the main window and the call panel. `auth0Domain` is empty when the build has none. */
export const buildRendererCsp = (
  { appOrigin, auth0Domain }: { readonly appOrigin: string; readonly auth0Domain: string },
  scriptHashes: ReadonlyArray<string> = [],
): string => {
  const identity = auth0Domain === "" ? under(IDENTITY_SHARED_DOMAIN) : originOf(auth0Domain)
  const messenger = under(INTERCOM.domain)
  const messengerFiles = under(INTERCOM.contentDeliveryDomain)
  const messengerUploads = under(INTERCOM.userContentDomain)
  const directives = {
    "default-src": [SELF],
    "script-src": [SELF, ...scriptHashes, appOrigin, messenger, messengerFiles],
    "worker-src": [SELF, "blob:"],
    "connect-src": [
      SELF,
      appOrigin,
      identity,
      under(FEATURE_FLAG_DOMAIN),
      messenger,
      socketsUnder(INTERCOM.domain),
      messengerFiles,
      messengerUploads,
      socketsUnder(INTERCOM.realTimeDomain),
      socketsUnder(LIVEKIT_DOMAIN),
      appOrigin.replace(/^http/, "ws"),
      ...ICON_DATA_HOSTS.map(originOf),
    ],
    "frame-src": [appOrigin, identity, originOf(INTERCOM.sheetsHost), ...VIDEO_EMBED_HOSTS.map(originOf)],
    "style-src": [SELF, "'unsafe-inline'"],
    "img-src": [SELF, "data:", messenger, messengerFiles, messengerUploads, originOf(INTERCOM.staticAssetsHost)],
    "font-src": [SELF, "data:", messengerFiles],
    "media-src": [SELF, messengerFiles],
    "object-src": ["'none'"],
    "base-uri": [SELF],
    "form-action": [SELF],
  }
  return Object.entries(directives)
    .map(([name, sources]) => `${name} ${sources.join(" ")};`)
    .join(" ")
}
