import { Schema } from "effect"
import { Atom, type AtomRegistry } from "effect/reactivity"
import { type ActionOutcome, OUTCOME_PENDING, OUTCOME_SUCCESS, outcomeFailure } from "#web/account/action-outcome.ts"
import type { CalendarIntegration } from "#web/api/calendar/calendar-integration.ts"
import { GoogleOAuthGroup } from "#web/api/calendar/google-oauth-group.ts"
import type { GoogleOAuthCompleteInput } from "#web/api/calendar/google-oauth.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { runWrite, sendOrConfirm } from "#web/api/hooks/write.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { pageOrigin } from "#web/base/page-origin.ts"
import { acceptedReturnPath } from "#web/base/same-origin-path.ts"
import { storedValue } from "#web/base/storage/persisted-atom.ts"
import { isHttpsUrl, navigateOAuthWindow, openOAuthPopup } from "../../oauth/oauth-window.ts"
import { generatePkceChallenge } from "../../oauth/pkce.ts"
import { CONNECTORS_SETTINGS_PATH, currentReturnPath } from "../../oauth/return-path.ts"
import {
  GOOGLE_START_FAILED_TEXT,
  GOOGLE_STORAGE_FAILED_TEXT,
  googleCompleteErrorText,
  googleStartErrorText,
} from "../calendar-failures.ts"
import { GOOGLE_CALENDAR_INTEGRATION } from "../calendar-integrations.ts"
import { noteCalendarOAuthReturn } from "../calendar-oauth-return.ts"
import { googleIntegrationState, googleOAuthStatusQuery } from "../use-calendar-connection-status.ts"

const initiateGoogleOAuthMutation = ApiClient.mutation(GoogleOAuthGroup, "initiateGoogleOAuth")
const completeGoogleOAuthMutation = ApiClient.mutation(GoogleOAuthGroup, "completeGoogleOAuth")
const readStatus = ApiClient.mutation(GoogleOAuthGroup, "getGoogleOAuthStatus")

/** Per-tab storage carries the flow across the visit to the consent page. */
const stored = (key: string) => storedValue({ key, schema: Schema.String, area: "session", perUser: true })
const storedVerifier = stored("google_oauth_code_verifier")
const storedState = stored("google_oauth_state")
const storedReturnPath = stored("google_oauth_return_path")

const discardSecrets = (): void => {
  storedState.write(null)
  storedVerifier.write(null)
}

/** Tells a popup apart even after a consent page with a Cross-Origin-Opener-Policy has cut it off from its opener. */
export const isGoogleFlowPopup = (): boolean => storedReturnPath.read() !== null && storedState.read() === null

export interface GoogleCompletionOutcome {
  readonly kind: "success" | "failure"
  /** The calendar is connected even so, but the backend won't hear of its changes. */
  readonly watchSetupFailed: boolean
  readonly message: string
  readonly error: unknown
}

/** How the latest code exchange ended, for every view. Null before the first and while one runs. */
export const googleCompletionOutcomeAtom = Atom.keepAlive(Atom.make<GoogleCompletionOutcome | null>(null))

/** Call it in the click itself, which opens the popup. Success says only that the consent page was opened. */
export const startGoogleFlow = async (
  registry: AtomRegistry.AtomRegistry,
  integration: CalendarIntegration,
): Promise<ActionOutcome> => {
  // A popup starts with a copy of this tab's storage: `isGoogleFlowPopup` relies on what it holds at that moment.
  discardSecrets()
  const isPathStored = storedReturnPath.write(currentReturnPath())
  const popup = openOAuthPopup()
  const fail = (message: string) => {
    storedReturnPath.write(null)
    popup?.close()
    return outcomeFailure(message)
  }
  const started = await runWrite(registry, async () => {
    const { codeChallenge, codeVerifier } = await generatePkceChallenge()
    const payload = { integration, codeChallenge, origin: pageOrigin() }
    return { codeVerifier, ...(await initiateGoogleOAuthMutation({ payload })) }
  })
  if (!started.ok) return fail(googleStartErrorText(started.error))
  const { authUrl, codeVerifier, state } = started.value
  if (!isHttpsUrl(authUrl)) return fail(GOOGLE_START_FAILED_TEXT)
  const isStored = isPathStored && storedVerifier.write(codeVerifier) && storedState.write(state)
  if (!isStored) return fail(GOOGLE_STORAGE_FAILED_TEXT)
  navigateOAuthWindow(popup, authUrl)
  return OUTCOME_SUCCESS
}

/** A disconnection must not be overtaken by the exchange that was sent before it. */
export const GOOGLE_WRITE_ORDER = { key: "google-calendar" }

const exchangeCode = async (registry: AtomRegistry.AtomRegistry, payload: GoogleOAuthCompleteInput): Promise<void> => {
  registry.set(googleCompletionOutcomeAtom, null)
  const reread = () => registry.refresh(googleOAuthStatusQuery)
  const isConnected = async () =>
    googleIntegrationState(await readStatus(), GOOGLE_CALENDAR_INTEGRATION.name) === "connected"
  const send = () => sendOrConfirm(() => completeGoogleOAuthMutation({ payload }), isConnected)
  const result = await runWrite(registry, send, { ...GOOGLE_WRITE_ORDER, reread })
  if (!result.ok && result.isAbandoned) return
  const error = result.ok ? null : result.error
  const watchSetupFailed = errorTagOf(error) === "WatchSetupFailed"
  if (result.ok) noteCalendarOAuthReturn(registry)
  if (watchSetupFailed) reread()
  registry.set(googleCompletionOutcomeAtom, {
    kind: result.ok ? "success" : "failure",
    message: result.ok ? "" : googleCompleteErrorText(error),
    watchSetupFailed,
    error,
  })
}

export interface CompletionOptions {
  /** A popup's return is relayed to every tab, so a foreign state in it is only another tab's flow. */
  readonly isRelayed?: boolean
}

/** Success says only that the exchange was sent; pending, that this tab didn't start the flow. */
export const completeGoogleFlow = (
  registry: AtomRegistry.AtomRegistry,
  { code, state }: Pick<GoogleOAuthCompleteInput, "code" | "state">,
  { isRelayed = false }: CompletionOptions = {},
): ActionOutcome => {
  const expectedState = storedState.read()
  if (state !== expectedState) {
    if (expectedState === null || isRelayed) return OUTCOME_PENDING
    return outcomeFailure("OAuth state mismatch — possible CSRF attack")
  }
  const codeVerifier = storedVerifier.read()
  if (!codeVerifier) return outcomeFailure("Missing PKCE code verifier")
  discardSecrets()
  if (isRelayed) storedReturnPath.write(null) // This tab never left.
  void exchangeCode(registry, { code, codeVerifier, state })
  return OUTCOME_SUCCESS
}

/** How the exchange that is running ends. */
export const nextGoogleCompletion = (registry: AtomRegistry.AtomRegistry): Promise<GoogleCompletionOutcome> =>
  new Promise((resolve) => {
    const unsubscribe = registry.subscribe(googleCompletionOutcomeAtom, (outcome) => {
      if (!outcome) return
      unsubscribe()
      resolve(outcome)
    })
  })

/** Reads the return path and forgets it. */
export const takeGoogleReturnPath = (): string => {
  const path = storedReturnPath.read()
  storedReturnPath.write(null)
  return acceptedReturnPath(path) ?? CONNECTORS_SETTINGS_PATH
}
