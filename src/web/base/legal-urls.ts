import { runtimeSetting } from "./runtime-configuration.ts"

const LEGAL_PAGE = "https://kelvra.example/legal"

export const LEGAL_TERMS_URL = runtimeSetting("LEGAL_TERMS_URL") || `${LEGAL_PAGE}#user-terms-of-service`
export const LEGAL_PRIVACY_URL = runtimeSetting("LEGAL_PRIVACY_URL") || `${LEGAL_PAGE}#privacy-policy`

/** The page behind "How to ask for consent". */
export const CONSENT_GUIDANCE_URL = runtimeSetting("CONSENT_GUIDANCE_URL") || `${LEGAL_PAGE}#recording-consent`

/** The page on how customers' data is protected. */
export const SECURITY_PAGE_URL = runtimeSetting("SECURITY_PAGE_URL") || "https://kelvra.example/security"
