import {
  type Auth0Settings,
  MISSING_AUTH0_AUDIENCE,
  MISSING_AUTH0_CLIENT_ID,
  resolveShippableAuthDomain,
  UNCONFIGURED_AUTH_DOMAIN,
} from "./auth0-settings.ts"

/** What a deployment compiles into the main process. An absent or empty setting means its fallback. */
interface DesktopBuildSettings {
  readonly apiBaseUrl?: string
  readonly productDomain?: string
  readonly makerDomain?: string
  readonly supportEmail?: string
  readonly recallApiUrl?: string
  readonly updateUrl?: string
  readonly minimumUpdateVersion?: string
  readonly auth0Domain?: string
  readonly auth0ClientId?: string
  readonly auth0Audience?: string
  readonly bundleId?: string
  readonly recordingSdkVersion?: string
  readonly recallSdkManifest?: ReadonlyArray<{ readonly file: string; readonly sha256: string }> | null
}

declare const __DESKTOP_BUILD_SETTINGS__: DesktopBuildSettings

export const DEFAULT_API_BASE_URL = "https://app.orvo.test"

export type RecallSdkManifest = NonNullable<DesktopBuildSettings["recallSdkManifest"]>

export interface DesktopConfig extends Auth0Settings {
  readonly apiBaseUrl: string
  /** The web app, the backend and the update host use this domain and its subdomains. */
  readonly productDomain: string
  readonly makerDomain: string
  readonly supportEmail: string
  readonly recallApiUrl: string
  /** The update service fills in `${os}` and `${arch}`. */
  readonly updateUrl: string
  readonly minimumUpdateVersion?: string
  readonly logLevel: "info"
  readonly remoteDebuggingAllowed: boolean
  readonly bundleId: string
  readonly recallSdkManifest: RecallSdkManifest | null
  readonly recordingSdkVersion: string | null
}

export const resolveDefine = <Fallback>(value: string | undefined, fallback: Fallback): string | Fallback =>
  value === undefined || value === "" ? fallback : value

const settings = __DESKTOP_BUILD_SETTINGS__
const productDomain = resolveDefine(settings.productDomain, "orvo.test")
const authDomain = resolveShippableAuthDomain(settings.auth0Domain ?? "")

export const PRODUCTION_UPDATE_URL = `https://updates.${productDomain}/orvo/\${os}/\${arch}`

/** Why the build's identity-service domain was rejected; null if it wasn't. */
export const auth0DomainCoercionReason: string | null = authDomain.ok ? null : authDomain.reason

/** The app's configuration, fixed at build time. */
export const desktopConfig: DesktopConfig = {
  apiBaseUrl: resolveDefine(settings.apiBaseUrl, DEFAULT_API_BASE_URL),
  productDomain,
  makerDomain: resolveDefine(settings.makerDomain, "kelvra.example"),
  supportEmail: resolveDefine(settings.supportEmail, `support@${productDomain}`),
  recallApiUrl: resolveDefine(settings.recallApiUrl, "https://us-east-1.recall.ai"),
  updateUrl: resolveDefine(settings.updateUrl, PRODUCTION_UPDATE_URL),
  ...(settings.minimumUpdateVersion ? { minimumUpdateVersion: settings.minimumUpdateVersion } : {}),
  auth0Domain: authDomain.ok ? authDomain.value : UNCONFIGURED_AUTH_DOMAIN,
  auth0ClientId: resolveDefine(settings.auth0ClientId, MISSING_AUTH0_CLIENT_ID),
  auth0Audience: resolveDefine(settings.auth0Audience, MISSING_AUTH0_AUDIENCE),
  logLevel: "info",
  remoteDebuggingAllowed: false,
  bundleId: resolveDefine(settings.bundleId, "app.orvo.desktop"),
  recallSdkManifest: settings.recallSdkManifest ?? null,
  recordingSdkVersion: resolveDefine(settings.recordingSdkVersion, null),
}

/** The maker's page on how to ask the people in a call for their consent. */
export const HOW_TO_ASK_CONSENT_URL = `https://www.${desktopConfig.makerDomain}/how-to-ask-for-consent`
