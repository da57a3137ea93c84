import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { EmptyResponse } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import { CalendarAlreadyConnected } from "./calendar-errors.ts"
import {
  MicrosoftApprovalAttemptNotFound,
  MicrosoftConnectAttemptNotFound,
  MicrosoftConnectAttemptUnavailable,
  MicrosoftConnectInProgress,
  MicrosoftConnectionFailed,
  MicrosoftConnectionNotOffered,
  MicrosoftConnectRateLimited,
  MicrosoftDisconnectFailed,
  MicrosoftNotConnected,
} from "./microsoft-oauth-errors.ts"
import {
  MicrosoftAttemptRef,
  MicrosoftConnectAttempt,
  MicrosoftImportResult,
  MicrosoftOAuthCompleteInput,
  MicrosoftOAuthDenialInput,
  MicrosoftOAuthInitiateInput,
  MicrosoftOAuthStart,
  MicrosoftOAuthStatus,
} from "./microsoft-oauth.ts"

/** A refused or failed code exchange isn't an error here, but a phase of the attempt. */
const attempt = {
  success: MicrosoftConnectAttempt,
  error: [MicrosoftConnectAttemptNotFound, MicrosoftConnectAttemptUnavailable],
} as const

export class MicrosoftOAuthGroup extends HttpApiGroup.make("microsoftOAuth")
  .add(
    HttpApiEndpoint.post("initiateMicrosoftOAuth", "/microsoft/oauth/initiate", {
      payload: MicrosoftOAuthInitiateInput,
      success: MicrosoftOAuthStart,
      error: [
        MicrosoftConnectionFailed,
        CalendarAlreadyConnected,
        MicrosoftConnectionNotOffered,
        MicrosoftConnectInProgress,
        MicrosoftConnectRateLimited,
        MicrosoftConnectAttemptUnavailable,
      ],
    }),
    HttpApiEndpoint.post("completeMicrosoftOAuth", "/microsoft/oauth/complete", {
      payload: MicrosoftOAuthCompleteInput,
      ...attempt,
    }),
    HttpApiEndpoint.post("observeMicrosoftConnectAttempt", "/microsoft/oauth/attempt/observe", {
      payload: MicrosoftAttemptRef,
      ...attempt,
    }),
    HttpApiEndpoint.post("recordMicrosoftOAuthDenial", "/microsoft/oauth/denial", {
      payload: MicrosoftOAuthDenialInput,
      ...attempt,
    }),
    HttpApiEndpoint.post("importMicrosoftOAuthFromAuth0", "/microsoft/oauth/import-from-auth0", {
      success: MicrosoftImportResult,
      error: [MicrosoftConnectionFailed, CalendarAlreadyConnected],
    }),
    HttpApiEndpoint.get("getMicrosoftOAuthStatus", "/microsoft/oauth/status", { success: MicrosoftOAuthStatus }),
    HttpApiEndpoint.delete("disconnectMicrosoftOAuth", "/microsoft/oauth/disconnect", {
      success: EmptyResponse,
      error: [MicrosoftNotConnected, MicrosoftDisconnectFailed],
    }),
    HttpApiEndpoint.post("markMicrosoftApprovalRequested", "/microsoft/oauth/approval-requested", {
      payload: MicrosoftAttemptRef,
      success: EmptyResponse,
      error: [MicrosoftApprovalAttemptNotFound, MicrosoftConnectAttemptUnavailable],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
