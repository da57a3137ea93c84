/*
 * Gives views the Google connection and the actions that change it. Status and completion outcome
 * are shared through atoms, so every view using the hook sees the same ones, while the error text
 * and the progress of a click belong to the single view. `connect` covers the way to the consent
 * page; `completeOAuth` sends the exchange, whose end shows up in `completionOutcome`.
 */
import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { use, useRef, useState } from "react"
import { resultToConnection } from "#web/account/read-states.ts"
import type { CalendarIntegration } from "#web/api/calendar/calendar-integration.ts"
import { GoogleOAuthGroup } from "#web/api/calendar/google-oauth-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { useConsentWaitEnd } from "../../oauth/use-consent-wait-end.ts"
import { GOOGLE_DISCONNECT_FAILED_TEXT } from "../calendar-failures.ts"
import { connectionState, googleIntegrationState, googleOAuthStatusQuery } from "../use-calendar-connection-status.ts"
import {
  completeGoogleFlow,
  type CompletionOptions,
  googleCompletionOutcomeAtom,
  GOOGLE_WRITE_ORDER,
  startGoogleFlow,
  takeGoogleReturnPath,
} from "./google-flow.ts"

const disconnectGoogleOAuthMutation = ApiClient.mutation(GoogleOAuthGroup, "disconnectGoogleOAuth")

/**
 * An attempt has two phases: starting, while the popup is open but the consent address is still
 * being fetched, and then waiting at the consent page.
 */
interface Connecting {
  readonly name: string
  readonly isAtConsentPage: boolean
}

/** The user's Google Calendar: its status, and the OAuth flow with PKCE that connects it. No action rejects. */
export const useGoogleCalendarConnection = () => {
  const registry = use(RegistryContext)
  const status = useQuery(googleOAuthStatusQuery)
  const completionOutcome = useAtomValue(googleCompletionOutcomeAtom)
  const [actionError, setActionError] = useState<string | null>(null)
  const [connecting, setConnecting] = useState<Connecting | null>(null)
  // A ref and not state, because a second click can come before React renders again and would
  // still see the old state; the ref changes at once.
  const isStarting = useRef(false)
  // The wait counts only from the moment the consent page has been opened, so a slow start can't
  // end it early.
  useConsentWaitEnd(connecting?.isAtConsentPage === true, () => setConnecting(null))

  const connection = resultToConnection(status, connectionState)
  return {
    connection,
    // Takes the name of an integration because the answer can differ from `connection`, which
    // judges the account as a whole.
    integrationConnection: (name: string) => resultToConnection(status, (read) => googleIntegrationState(read, name)),
    isLoading: status.isLoading || status.isRefreshing,
    isInitialLoading: connection === "loading",
    connectingIntegration: connecting?.name ?? null,
    completionOutcome,
    actionError,
    refresh: status.refresh,
    getReturnPath: takeGoogleReturnPath,

    /** Call it in the click itself, which opens the popup. */
    connect: async (integration: CalendarIntegration): Promise<void> => {
      if (isStarting.current) return
      isStarting.current = true
      setActionError(null)
      setConnecting({ name: integration.name, isAtConsentPage: false })
      const outcome = await startGoogleFlow(registry, integration)
      // `startGoogleFlow` reports its failures as an outcome, so this line is reached after a
      // refused start too and the next click isn't ignored.
      isStarting.current = false
      // After a success `connecting` stays set, now at the consent page; after a failure it
      // becomes null and the error text takes its place.
      setConnecting(outcome._tag === "success" ? { name: integration.name, isAtConsentPage: true } : null)
      if (outcome._tag === "failure") setActionError(outcome.error)
    },

    /** Answers at once; `completionOutcome` then tells how the exchange ended. */
    completeOAuth: (code: string, state: string, options?: CompletionOptions) =>
      completeGoogleFlow(registry, { code, state }, options),

    disconnect: async (): Promise<void> => {
      setActionError(null)
      // Shares its order key with the code exchange, so the two writes can't overtake each other.
      const result = await runWrite(registry, () => disconnectGoogleOAuthMutation(), GOOGLE_WRITE_ORDER)
      if (!result.ok && result.isAbandoned) return
      // `NotConnected` means that the wanted state already holds, so it passes as a success
      // without an error text.
      if (!result.ok && errorTagOf(result.error) !== "NotConnected") {
        console.warn("google OAuth: disconnect failed", { error: result.error })
        setActionError(GOOGLE_DISCONNECT_FAILED_TEXT)
      }
      // Also runs after a reported failure, so the view shows what the backend holds now. An
      // abandoned write has returned before this.
      status.refresh()
    },
  }
}
