// What is recorded about where a visitor came from. All but the page keys are parameters of the first URL.

export const CAMPAIGN_ATTRIBUTION_KEYS = [
  "utm_source",
  "utm_medium",
  "utm_campaign",
  "utm_term",
  "utm_content",
] as const
export const CLICK_ID_ATTRIBUTION_KEYS = [
  "gclid",
  "gbraid",
  "wbraid",
  "li_fat_id",
  "rdt_cid",
  "msclkid",
  "fbclid",
  "ttclid",
  "twclid",
] as const
export const PAGE_ATTRIBUTION_KEYS = ["referrer", "landing_page"] as const
export const REFERRAL_ATTRIBUTION_KEYS = ["ref"] as const
