import { Duration, Schema } from "effect"
import {
  CAMPAIGN_ATTRIBUTION_KEYS,
  CLICK_ID_ATTRIBUTION_KEYS,
  PAGE_ATTRIBUTION_KEYS,
  REFERRAL_ATTRIBUTION_KEYS,
} from "#web/base/analytics/attribution-keys.ts"
import { DEFAULT_ATTRIBUTION_WINDOWS } from "#web/api/marketing/attribution-windows.ts"

/**
 * The campaign that first brought a visitor. It is stored for a limited time and reported once, with the first sign-in.
 */
export const FIRST_TOUCH_KEY = "orvo.marketing.firstTouchAttribution"
export const FIRST_TOUCH_RETENTION = DEFAULT_ATTRIBUTION_WINDOWS.browserFirstTouchRetention

const MAX_VALUE_LENGTH = 256
const CAMPAIGN_KEYS = [...CAMPAIGN_ATTRIBUTION_KEYS, ...CLICK_ID_ATTRIBUTION_KEYS]
const VISIT_KEYS = [...CAMPAIGN_KEYS, ...REFERRAL_ATTRIBUTION_KEYS]
const ALL_KEYS = [...VISIT_KEYS, ...PAGE_ATTRIBUTION_KEYS]

type AttributionKey = (typeof ALL_KEYS)[number]
export type Attribution = { readonly [Key in AttributionKey]?: string }

const decodeAttribution = Schema.decodeUnknownSync(
  Schema.fromJsonString(Schema.Record(Schema.Literals(ALL_KEYS), Schema.optionalKey(Schema.String))),
)
const decodeCaptureTime = Schema.decodeUnknownSync(Schema.fromJsonString(Schema.Struct({ captured_at: Schema.Finite })))

export const sanitizeAttributionValue = (text: string): string | null => {
  let clean = ""
  for (const character of text.replace(/\p{Cc}/gu, "")) {
    if (clean.length + character.length > MAX_VALUE_LENGTH) break
    clean += character
  }
  return clean || null
}

const pickClean = (
  keys: ReadonlyArray<AttributionKey>,
  read: (key: AttributionKey) => string | null | undefined,
): Attribution =>
  Object.fromEntries(keys.map((key) => [key, sanitizeAttributionValue(read(key) ?? "")]).filter(([, value]) => value))

export const pickAttributionParams = (query: string, keys: ReadonlyArray<AttributionKey>): Attribution => {
  const params = new URLSearchParams(query)
  return pickClean(keys, (key) => params.get(key))
}

const isEmpty = (attribution: Attribution) => Object.keys(attribution).length === 0
const hasCampaign = (attribution: Attribution) => CAMPAIGN_KEYS.some((key) => attribution[key] !== undefined)

/** Logs a failure instead of throwing it: marketing must not break a page or a sign-in. */
const guarded = <A>(warning: string, action: () => A): A | null => {
  try {
    return action()
  } catch (error) {
    console.warn(warning, error)
    return null
  }
}

const load = () => {
  const text = localStorage.getItem(FIRST_TOUCH_KEY)
  if (text === null) return null
  return { attribution: decodeAttribution(text), capturedAt: decodeCaptureTime(text).captured_at }
}

const store = (attribution: Attribution, capturedAt: number): void =>
  localStorage.setItem(FIRST_TOUCH_KEY, JSON.stringify({ ...attribution, captured_at: capturedAt }))

export const readFirstTouch = (now = Date.now()): Attribution | null =>
  guarded("attribution read failed", () => {
    const stored = load()
    if (!stored) return null
    const age = now - stored.capturedAt
    return age >= 0 && age <= Duration.toMillis(FIRST_TOUCH_RETENTION) ? stored.attribution : null
  })

export const clearFirstTouch = (): void =>
  void guarded("attribution clear failed", () => localStorage.removeItem(FIRST_TOUCH_KEY))

export const mergeReferralIntoFirstTouch = (query: string): void =>
  void guarded("attribution capture failed", () => {
    const referral = pickAttributionParams(query, REFERRAL_ATTRIBUTION_KEYS)
    const stored = isEmpty(referral) ? null : load()
    if (stored) store({ ...pickClean(ALL_KEYS, (key) => stored.attribution[key]), ...referral }, stored.capturedAt)
  })

/** Never replaces a stored campaign. A stored referral is replaced only by a campaign. */
export const captureFirstTouch = (query: string, referrer: string, landingPath: string, now = Date.now()): void =>
  void guarded("attribution capture failed", () => {
    const existing = readFirstTouch(now)
    const visit = pickAttributionParams(query, VISIT_KEYS)
    if (existing && (hasCampaign(existing) || !hasCampaign(visit))) return mergeReferralIntoFirstTouch(query)
    if (isEmpty(visit)) return
    const earlierReferral = pickClean(REFERRAL_ATTRIBUTION_KEYS, (key) => existing?.[key])
    const page = pickClean(PAGE_ATTRIBUTION_KEYS, (key) => (key === "referrer" ? referrer : landingPath))
    store({ ...earlierReferral, ...visit, ...page }, now)
  })
