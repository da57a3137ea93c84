/*
 * Works out which calendar the user holds or can connect, from the Google and Microsoft statuses,
 * the login provider and a feature flag. The two status queries become connection states, and
 * chooseCalendarProvider turns those into a choice that is either resolved or still unknown. The
 * queries, the default status and connectionState are exported as well, so the hooks for each
 * provider read the same data by the same rules. Nothing here connects or disconnects.
 */
import { AsyncResult, Atom } from "effect/reactivity"
import { useCurrentUser } from "#web/account/current-user.ts"
import { resultToConnection } from "#web/account/read-states.ts"
import { GOOGLE_INTEGRATION_SCOPES, holdsIntegration } from "#web/api/calendar/calendar-integration.ts"
import type { CalendarProvider } from "#web/api/calendar/calendar-provider.ts"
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

/**
 * The status query listens on these keys, and a write that passes them makes it read again. A
 * Microsoft write without them would leave the old status on screen.
 */
export const MICROSOFT_CONNECTION_KEYS = ["microsoft-calendar-connection"] as const

export const googleOAuthStatusQuery = ApiClient.query(GoogleOAuthGroup, "getGoogleOAuthStatus", { rereadOnFocus: true })

export const microsoftOAuthStatusQuery = ApiClient.query(MicrosoftOAuthGroup, "getMicrosoftOAuthStatus", {
  reactivityKeys: MICROSOFT_CONNECTION_KEYS,
  rereadOnFocus: true,
})

/**
 * Stands in where no status was read, and gives "not_connected" through connectionState.
 */
export const MICROSOFT_STATUS_DEFAULT: MicrosoftOAuthStatus = {
  connected: false,
  grantedScopes: [],
  needsReauth: false,
  accountEmail: null,
  approval: { state: "none", requestedAt: null, approvedAt: null },
  attempt: null,
}

/**
 * Already a success, so a status that isn't asked for is neither loading nor unavailable and can't
 * hold up the choice.
 */
const defaultStatusAtom = Atom.readable(() => AsyncResult.success(MICROSOFT_STATUS_DEFAULT))

/**
 * With `enabled` false no request goes out. Both branches have the same type, so useQuery can be
 * called unconditionally.
 */
export const microsoftStatusAtom = (enabled: boolean): typeof microsoftOAuthStatusQuery =>
  enabled ? microsoftOAuthStatusQuery : defaultStatusAtom

/**
 * The wider type allows a lookup by any string; hasRequiredGoogleScopes covers a name without an
 * entry with an empty list.
 */
const GOOGLE_SCOPES: Readonly<Record<string, ReadonlyArray<string>>> = GOOGLE_INTEGRATION_SCOPES

export const hasRequiredGoogleScopes = (status: GoogleOAuthStatus, name: string): boolean =>
  holdsIntegration(status, { name, scopes: GOOGLE_SCOPES[name] ?? [] })

/**
 * needsReauth is checked first, so a status that is both connected and in need of renewal reports
 * "needs_reauth".
 */
export const connectionState = (status: GoogleOAuthStatus | MicrosoftOAuthStatus): ConnectionState => {
  if (status.needsReauth) return "needs_reauth"
  return status.connected ? "connected" : "not_connected"
}

/**
 * Replaces the account-wide `connected` with whether this one integration's scopes are held. An
 * account that is connected without the calendar scopes gives "not_connected" here, while
 * needsReauth still comes first.
 */
export const googleIntegrationState = (status: GoogleOAuthStatus, name: string): ConnectionState =>
  connectionState({ ...status, connected: hasRequiredGoogleScopes(status, name) })

/**
 * A single shared array, so `offered` keeps its identity between renders while the choice is
 * unknown.
 */
const NOTHING_OFFERED: ReadonlyArray<CalendarProvider> = []

export const useLoginProvider = (): LoginProvider | null => {
  const user = useCurrentUser()
  return user && loginProviderFromUserId(user.providerUserId)
}

export const useMicrosoftConnectionFlag = (): boolean => useFeatureFlag(FEATURE_FLAGS.ENABLE_MICROSOFT_CONNECTION)

/** Which calendar the user holds, and whether it can be read. Whoever signs in with Google is never asked about Outlook. */
export const useCalendarConnectionStatus = () => {
  const loginProvider = useLoginProvider()
  const googleRead = useQuery(googleOAuthStatusQuery)
  // False too while the login provider is null, so Microsoft isn't asked before it is known who
  // signed in.
  const microsoftStatusEnabled = loginProvider !== null && loginProvider !== "google"
  const microsoftRead = useQuery(microsoftStatusAtom(microsoftStatusEnabled))
  const flagsReady = useFlagsSettled()
  // These two judge the account as a whole and feed the choice of provider. The check on the
  // calendar scopes comes later and affects only isConnected.
  const google = resultToConnection(googleRead, connectionState)
  const microsoft = resultToConnection(microsoftRead, connectionState)

  const choice = chooseCalendarProvider({
    microsoftOffering: microsoftOffering(flagsReady, useMicrosoftConnectionFlag()),
    loginProvider,
    google: knownConnectionState(google),
    microsoft: knownConnectionState(microsoft),
  })
  const provider = choice.kind === "resolved" ? choice.held : null
  // Separates "can't tell, because a read failed" from "can't tell yet". An unknown choice with
  // neither read unavailable counts as initial loading instead. A read that failed doesn't matter
  // once the choice is resolved without it.
  const statusUnavailable = choice.kind === "unknown" && (google === "unavailable" || microsoft === "unavailable")
  const googleCalendar = resultToConnection(googleRead, (status) => googleIntegrationState(status, "google-calendar"))

  // isConnected judges Outlook by its own state and any other provider, null included, by the
  // Google calendar scopes. So a held Google account without those scopes has a provider but isn't
  // connected.
  return {
    provider,
    connectTarget: choice.kind === "resolved" ? choice.connectTarget : null,
    offered: choice.kind === "resolved" ? choice.offered : NOTHING_OFFERED,
    loginProvider,
    flagsReady,
    microsoftStatusEnabled,
    microsoft,
    isConnected: (provider === "microsoft-outlook" ? microsoft : googleCalendar) === "connected",
    // With the Microsoft status disabled, the second call refreshes the fixed default and sends no
    // request.
    refreshStatus: (): void => {
      googleRead.refresh()
      microsoftRead.refresh()
    },
    statusUnavailable,
    isInitialLoading:
      (choice.kind === "unknown" && !statusUnavailable) || google === "loading" || microsoft === "loading",
  }
}
