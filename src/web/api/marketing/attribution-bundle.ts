/*
 * Combines the attribution keys of the analytics code with two more into the schema of a visitor's
 * bundle. Each key is optional, so an empty bundle decodes, but a known key must contain a string.
 */
import { Schema } from "effect"
import {
  CAMPAIGN_ATTRIBUTION_KEYS,
  CLICK_ID_ATTRIBUTION_KEYS,
  PAGE_ATTRIBUTION_KEYS,
  REFERRAL_ATTRIBUTION_KEYS,
} from "#web/base/analytics/attribution-keys.ts"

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
