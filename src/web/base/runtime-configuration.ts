/** The keys that a deployment can set. */
export const RUNTIME_SETTINGS = [
  "AMPLITUDE_API_KEY",
  "API_BASE_URL",
  "APP_DOMAIN",
  "APP_VERSION",
  "AUTH0_AUDIENCE",
  "AUTH0_CLIENT_ID",
  "AUTH0_DOMAIN",
  "AUTH_FAKE",
  "AUTH_FAKE_NAME",
  "AUTH_FAKE_SECRET",
  "AUTH_FAKE_USER_ID",
  "CHATGPT_DIRECTORY_URL",
  "CLAUDE_DIRECTORY_URL",
  "COMPLIANCE_AUDITOR",
  "CONSENT_GUIDANCE_URL",
  "DEFAULT_DOWNLOAD_URL",
  "DEVELOPMENT_DOWNLOAD_ORIGIN",
  "DOWNLOAD_ORIGIN",
  "ENVIRONMENT",
  "HARNESS_FF_BASE_URL",
  "HARNESS_FF_CLIENT_SDK_KEY",
  "HUBSPOT_PORTAL_ID",
  "HUBSPOT_SCRIPT_ORIGIN",
  "INTERCOM_SCRIPT_ORIGIN",
  "JOIN_THRESHOLD_MINUTES",
  "LEGAL_PRIVACY_URL",
  "LEGAL_TERMS_URL",
  "MARKETING_GTM_ID",
  "MARKETING_GTM_ORIGIN",
  "MCP_SERVER_URL",
  "ONBOARDING_SCHEDULER_APP_HOST",
  "ONBOARDING_SCHEDULER_SCRIPT_URL",
  "ONBOARDING_SCHEDULER_URL",
  "PRODUCT_NAME",
  "SECURITY_PAGE_URL",
  "SITE_HOME_URL",
  "SITE_PRIVACY_URL",
  "SITE_TERMS_URL",
  "SUPPORT_EMAIL",
  "TESTIMONIAL_ATTRIBUTION",
  "TESTIMONIAL_QUOTE",
] as const

export type RuntimeSetting = (typeof RUNTIME_SETTINGS)[number]

declare global {
  interface Window {
    /** Set by `env-config.js`, which the deployment writes and the page loads before anything else. */
    readonly _appEnv?: Readonly<Record<string, string | undefined>>
  }
}

/** The deployment's value for this key; empty when it isn't set, or outside a page. */
export const runtimeSetting = (key: RuntimeSetting): string => globalThis.window?._appEnv?.[key] ?? ""

/** The backend's origin. When it is empty the page and the backend share one. */
export const API_BASE_URL = runtimeSetting("API_BASE_URL")

export const NON_PRODUCTION_ENVIRONMENTS: ReadonlyArray<string> = ["local", "development", "ephemeral"]

export const isNonProductionEnvironment = (): boolean =>
  NON_PRODUCTION_ENVIRONMENTS.includes(runtimeSetting("ENVIRONMENT"))

const DEFAULT_JOIN_THRESHOLD_MINUTES = 2

/** How long before its start a meeting counts as joinable. */
export const joinThresholdMinutes = (): number => {
  // Not `runtimeSetting`: a missing key means the default, while an empty text parses as 0.
  const minutes = Number(globalThis.window?._appEnv?.["JOIN_THRESHOLD_MINUTES"])
  return Number.isFinite(minutes) && minutes >= 0 ? minutes : DEFAULT_JOIN_THRESHOLD_MINUTES
}
