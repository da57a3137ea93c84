import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { EmptyResponse } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import { GrantedScopes, OAuthStart } from "../common/oauth.ts"
import { CalendarAlreadyConnected } from "./calendar-errors.ts"
import { ConnectionFailed, DisconnectFailed, NotConnected, WatchSetupFailed } from "./google-oauth-errors.ts"
import { GoogleOAuthCompleteInput, GoogleOAuthInitiateInput, GoogleOAuthStatus } from "./google-oauth.ts"

const grant = { success: GrantedScopes, error: [ConnectionFailed, CalendarAlreadyConnected, WatchSetupFailed] } as const

export class GoogleOAuthGroup extends HttpApiGroup.make("googleOAuth")
  .add(
    HttpApiEndpoint.post("initiateGoogleOAuth", "/google/oauth/initiate", {
      payload: GoogleOAuthInitiateInput,
      success: OAuthStart,
      error: [ConnectionFailed, CalendarAlreadyConnected],
    }),
    HttpApiEndpoint.post("completeGoogleOAuth", "/google/oauth/complete", {
      payload: GoogleOAuthCompleteInput,
      ...grant,
    }),
    // Reuses the grant that the identity service holds since the sign-in, so that the user consents only once.
    HttpApiEndpoint.post("importGoogleOAuthFromAuth0", "/google/oauth/import-from-auth0", grant),
    HttpApiEndpoint.get("getGoogleOAuthStatus", "/google/oauth/status", { success: GoogleOAuthStatus }),
    HttpApiEndpoint.delete("disconnectGoogleOAuth", "/google/oauth/disconnect", {
      success: EmptyResponse,
      error: [NotConnected, DisconnectFailed],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
