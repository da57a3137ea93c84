import { LEGAL_PRIVACY_URL, LEGAL_TERMS_URL } from "#web/base/legal-urls.ts"
import { runtimeSetting } from "#web/base/runtime-configuration.ts"

export const SITE_HOME_URL = runtimeSetting("SITE_HOME_URL") || "https://kelvra.example"
export const SITE_TERMS_URL = runtimeSetting("SITE_TERMS_URL") || LEGAL_TERMS_URL
export const SITE_PRIVACY_URL = runtimeSetting("SITE_PRIVACY_URL") || LEGAL_PRIVACY_URL
