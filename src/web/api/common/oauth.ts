import { Schema } from "effect"
import { nonEmptyTextUpTo, textUpTo } from "#contract/common/field-kinds.ts"

/** A PKCE verifier, or its S256 challenge. */
export const PkceText = Schema.String.check(Schema.isMinLength(43), Schema.isMaxLength(128))

/** The OAuth state with which the backend identifies one round trip, as the callback returns it. */
export const OAuthStateText = nonEmptyTextUpTo(512)

/** The web origin to which a round trip must return. */
export const OriginText = textUpTo(256)

export const OAuthStart = Schema.Struct({ authUrl: Schema.String, state: Schema.String })
export type OAuthStart = typeof OAuthStart.Type

export const GrantedScopes = Schema.Struct({ grantedScopes: Schema.Array(Schema.String) })
export type GrantedScopes = typeof GrantedScopes.Type
