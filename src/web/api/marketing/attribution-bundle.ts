import { Schema } from "effect"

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

const ATTRIBUTION_KEYS = [
  ...CAMPAIGN_ATTRIBUTION_KEYS,
  ...CLICK_ID_ATTRIBUTION_KEYS,
  "hutk",
  "oppref",
  ...PAGE_ATTRIBUTION_KEYS,
  ...REFERRAL_ATTRIBUTION_KEYS,
] as const

/** Where a visitor came from. Decoding drops every other key. */
export const AttributionBundle = Schema.Record(Schema.Literals(ATTRIBUTION_KEYS), Schema.optionalKey(Schema.String))
export type AttributionBundle = typeof AttributionBundle.Type
