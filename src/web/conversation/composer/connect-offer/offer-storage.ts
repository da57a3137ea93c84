import { Schema } from "effect"
import { storedKeys, StoredNumber, storedValue } from "#web/base/storage/persisted-atom.ts"

const DRAFT_PREFIX = "connect-offer:draft:"

const inTab = <A>(key: string, schema: Schema.Codec<A, string>) =>
  storedValue({ key, schema, area: "session", perUser: true })

const SavedDraft = Schema.fromJsonString(Schema.Struct({ draft: Schema.String, savedAt: Schema.Finite }))

/** When the offer was last shown or answered. */
export const offerShownAt = (offerScope: string, provider: string) =>
  inTab(`connect-offer:shown:${offerScope}:${provider}`, StoredNumber)

export const offerSuppression = (provider: string) => inTab(`connect-offer:suppressed:${provider}`, Schema.Literal("1"))

/** The composer's text, kept while the user signs in to the connector. */
export const savedDraft = (textScope: string, provider: string) =>
  inTab(`${DRAFT_PREFIX}${textScope}:${provider}`, SavedDraft)

export const hasSavedDrafts = (): boolean => storedKeys("session").some((key) => key.startsWith(DRAFT_PREFIX))
