import { AsyncResult, Atom } from "effect/reactivity"
import { useCurrentUser } from "#web/account/current-user.ts"
import { resultToConnection } from "#web/account/read-states.ts"
import { GOOGLE_INTEGRATION_SCOPES, holdsIntegration } from "#web/api/calendar/calendar-integration.ts"
import { GoogleOAuthGroup } from "#web/api/calendar/google-oauth-group.ts"
import type { GoogleOAuthStatus } from "#web/api/calendar/google-oauth.ts"
import { MicrosoftOAuthGroup } from "#web/api/calendar/microsoft-oauth-group.ts"
import type { MicrosoftOAuthStatus } from "#web/api/calendar/microsoft-oauth.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { loginProviderFromUserId } from "#web/base/auth/login-method.ts"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { useFeatureFlag, useFlagsSettled } from "#web/base/flags/use-feature-flag.ts"
import {
  chooseCalendarProvider,
  type ConnectionState,
  knownConnectionState,
  type LoginProvider,
  microsoftOffering,
} from "./calendar-choice.ts"

export const MICROSOFT_CONNECTION_KEYS = ["microsoft-calendar-connection"] as const

export const googleOAuthStatusQuery = ApiClient.query(GoogleOAuthGroup, "getGoogleOAuthStatus", {})

export const microsoftOAuthStatusQuery = ApiClient.query(MicrosoftOAuthGroup, "getMicrosoftOAuthStatus", {
  reactivityKeys: MICROSOFT_CONNECTION_KEYS,
})

export const MICROSOFT_STATUS_DEFAULT: MicrosoftOAuthStatus = {
  connected: false,
  grantedScopes: [],
  needsReauth: false,
  accountEmail: null,
  approval: { state: "none", requestedAt: null, approvedAt: null },
  attempt: null,
}

const defaultStatusAtom = Atom.readable(() => AsyncResult.success(MICROSOFT_STATUS_DEFAULT))

export const microsoftStatusAtom = (enabled: boolean): typeof microsoftOAuthStatusQuery =>
  enabled ? microsoftOAuthStatusQuery : defaultStatusAtom

export const hasRequiredGoogleScopes = (status: GoogleOAuthStatus, name: keyof typeof GOOGLE_INTEGRATION_SCOPES) =>
  holdsIntegration(status, { name, scopes: GOOGLE_INTEGRATION_SCOPES[name] })

const connectionState = (status: GoogleOAuthStatus | MicrosoftOAuthStatus): ConnectionState => {
  if (status.needsReauth) return "needs_reauth"
  return status.connected ? "connected" : "not_connected"
}

export const useLoginProvider = (): LoginProvider | null => {
  const user = useCurrentUser()
  return user && loginProviderFromUserId(user.providerUserId)
}

export const useMicrosoftConnectionFlag = (): boolean => useFeatureFlag(FEATURE_FLAGS.ENABLE_MICROSOFT_CONNECTION)

/** Which calendar the user holds, and whether it can be read. Whoever signs in with Google is never asked about Outlook. */
export const useCalendarConnectionStatus = () => {
  const loginProvider = useLoginProvider()
  const googleRead = useQuery(googleOAuthStatusQuery)
  const microsoftRead = useQuery(microsoftStatusAtom(loginProvider !== null && loginProvider !== "google"))
  const google = resultToConnection(googleRead, connectionState)
  const microsoft = resultToConnection(microsoftRead, connectionState)

  const choice = chooseCalendarProvider({
    microsoftOffering: microsoftOffering(useFlagsSettled(), useMicrosoftConnectionFlag()),
    loginProvider,
    google: knownConnectionState(google),
    microsoft: knownConnectionState(microsoft),
  })
  const provider = choice.kind === "resolved" ? choice.held : null
  const statusUnavailable = choice.kind === "unknown" && (google === "unavailable" || microsoft === "unavailable")
  const isGoogleConnected =
    google === "connected" &&
    googleRead.data !== undefined &&
    hasRequiredGoogleScopes(googleRead.data, "google-calendar")

  return {
    provider,
    microsoft,
    isConnected: provider === "microsoft-outlook" ? microsoft === "connected" : isGoogleConnected,
    statusUnavailable,
    isInitialLoading:
      (choice.kind === "unknown" && !statusUnavailable) || google === "loading" || microsoft === "loading",
  }
}
