import { Schema } from "effect"
import { nonEmptyTextUpTo, textUpTo } from "#contract/common/field-kinds.ts"
import { GrantedScopes, OAuthStart, OAuthStateText, OriginText, PkceText } from "../common/oauth.ts"

/**
 * Separates the parts of an OAuth state. The second part is the origin that started the round trip, in base64url
 * without padding.
 */
export const OAUTH_STATE_SEPARATOR = ":"

export const ConnectInitiateInput = Schema.Struct({
  codeChallenge: PkceText,
  origin: Schema.optionalKey(OriginText),
  /** The instance becomes part of a host name. */
  instance: Schema.optionalKey(textUpTo(128).check(Schema.isPattern(/^[a-zA-Z0-9-]+$/))),
})
export type ConnectInitiateInput = typeof ConnectInitiateInput.Type

export const ConnectInitiateResult = OAuthStart
export type ConnectInitiateResult = typeof ConnectInitiateResult.Type

export const ConnectCompleteInput = Schema.Struct({
  code: nonEmptyTextUpTo(2048),
  state: OAuthStateText,
  /** The callback's `iss` parameter. */
  issuer: Schema.NullOr(textUpTo(512)),
  codeVerifier: PkceText,
})
export type ConnectCompleteInput = typeof ConnectCompleteInput.Type

export const ConnectCompleteResult = GrantedScopes
export type ConnectCompleteResult = typeof ConnectCompleteResult.Type
