import { Schema } from "effect"
import { defaulted, textUpTo } from "#contract/common/field-kinds.ts"
import { OAuthStateText, OriginText, PkceText } from "../common/oauth.ts"
import { CalendarIntegration } from "./calendar-integration.ts"

export const GoogleOAuthInitiateInput = Schema.Struct({
  integration: CalendarIntegration,
  codeChallenge: PkceText,
  origin: OriginText,
})
export type GoogleOAuthInitiateInput = typeof GoogleOAuthInitiateInput.Type

export const GoogleOAuthCompleteInput = Schema.Struct({
  code: textUpTo(512),
  codeVerifier: PkceText,
  state: OAuthStateText,
})
export type GoogleOAuthCompleteInput = typeof GoogleOAuthCompleteInput.Type

export const GoogleOAuthStatus = Schema.Struct({
  connected: Schema.Boolean,
  grantedScopes: Schema.Array(Schema.String),
  needsReauth: defaulted(Schema.Boolean, false),
})
export type GoogleOAuthStatus = typeof GoogleOAuthStatus.Type
