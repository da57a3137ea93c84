/*
 * Exposes the Microsoft calendar connection to React: its state, what it is busy with, its last
 * failure, and the actions to connect and disconnect. The status query is the source of truth; the
 * actions write to the backend with reactivity keys and let the status be read again. Whether an
 * attempt is being started is shared through the registry, while a failure belongs to the
 * component that called the action. Going to the consent page leaves the app, so the rest of an
 * attempt is seen through the status.
 */
import { RegistryContext, useAtomMount, useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { use, useState } from "react"
import { resultToConnection } from "#web/account/read-states.ts"
import { MicrosoftOAuthGroup } from "#web/api/calendar/microsoft-oauth-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { pageOrigin } from "#web/base/page-origin.ts"
import { isHttpsUrl, navigateOAuthWindow } from "../../oauth/oauth-window.ts"
import { type MicrosoftFailure, OUTLOOK_DISCONNECT_FAILED_TEXT, toMicrosoftStartFailure } from "../calendar-failures.ts"
import { MICROSOFT_CALENDAR_INTEGRATION } from "../calendar-integrations.ts"
import { currentReturnPath } from "../../oauth/return-path.ts"
import {
  connectionState,
  MICROSOFT_CONNECTION_KEYS as reactivityKeys,
  MICROSOFT_STATUS_DEFAULT,
  microsoftStatusAtom,
} from "../use-calendar-connection-status.ts"
import { microsoftAttemptRereadAtom } from "./attempt-reread.ts"

const initiateMicrosoftOAuthMutation = ApiClient.mutation(MicrosoftOAuthGroup, "initiateMicrosoftOAuth")
const disconnectMicrosoftOAuthMutation = ApiClient.mutation(MicrosoftOAuthGroup, "disconnectMicrosoftOAuth")

/** Shared, so that two screens can't start two attempts. */
const isInitiatingAtom = Atom.keepAlive(Atom.make(false))
/**
 * Hooks can't be called conditionally, so a disabled caller mounts this atom, which does nothing,
 * in place of the reread timer.
 */
const noRereadAtom = Atom.make(() => {})

/**
 * Errors thrown here reach connect through runWrite, which hands them back as a result for
 * toMicrosoftStartFailure to put into words.
 */
const startAttempt = async (returnPath: string): Promise<void> => {
  const payload = { integration: MICROSOFT_CALENDAR_INTEGRATION, origin: pageOrigin(), returnPath }
  const { attempt, authUrl } = await initiateMicrosoftOAuthMutation({ payload, reactivityKeys })
  // Only a pending attempt is waiting for consent. In any other phase there is nowhere to send the
  // user, and the refreshed status tells the rest.
  if (attempt.phase !== "pending") return
  // Checked before the tab moves, so a URL with another scheme becomes a failure on this page and
  // not a navigation.
  if (!isHttpsUrl(authUrl)) throw new Error("The authorization URL is not https")
  navigateOAuthWindow(null, authUrl)
}

/** The user's Outlook Calendar. The backend drives the OAuth flow, as a connect attempt. No action rejects. */
export const useMicrosoftCalendarConnection = ({ enabled }: { readonly enabled: boolean }) => {
  const registry = use(RegistryContext)
  const status = useQuery(microsoftStatusAtom(enabled))
  useAtomMount(enabled ? microsoftAttemptRereadAtom : noRereadAtom)
  const [failure, setFailure] = useState<MicrosoftFailure | null>(null)

  // Until there is data, the default reads as an account that isn't connected. `connection` comes
  // from the query result itself, so use that to tell loading or unavailable from not connected.
  const { accountEmail, approval, attempt } = status.data ?? MICROSOFT_STATUS_DEFAULT
  const connection = resultToConnection(status, connectionState)
  // The backend is trading the code for access. That counts as connecting here even if another
  // page started the attempt.
  const isExchanging = attempt?.phase === "exchanging"
  return {
    connection,
    accountEmail,
    approval,
    attempt,
    isLoading: status.isLoading || status.isRefreshing,
    isInitialLoading: connection === "loading",
    isConnecting: useAtomValue(isInitiatingAtom) || isExchanging,
    awaitingConsent: attempt?.phase === "pending",
    actionError: failure?.message ?? null,
    actionFailureReason: failure?.reason ?? null,
    refresh: status.refresh,

    /** Sends this tab to the consent page. */
    connect: async ({ returnPath = currentReturnPath() }: { readonly returnPath?: string } = {}): Promise<void> => {
      // The flag is read from the registry and not from the last render, so a second click that
      // comes before React renders again is still turned away.
      if (isExchanging || registry.get(isInitiatingAtom)) return
      setFailure(null)
      // Set before the first await; any later and two quick calls could both pass the check above.
      registry.set(isInitiatingAtom, true)
      const result = await runWrite(registry, () => startAttempt(returnPath))
      if (!result.ok && result.isAbandoned) return
      registry.set(isInitiatingAtom, false)
      if (!result.ok) setFailure(toMicrosoftStartFailure(result.error))
    },

    disconnect: async (): Promise<void> => {
      setFailure(null)
      const result = await runWrite(registry, () => disconnectMicrosoftOAuthMutation({ reactivityKeys }))
      if (result.ok || result.isAbandoned) return
      // The calendar is already gone, which is what the user wanted, so this error shows no
      // message.
      if (errorTagOf(result.error) !== "MicrosoftNotConnected") {
        console.warn("microsoft OAuth: disconnect failed", { error: result.error })
        setFailure({ message: OUTLOOK_DISCONNECT_FAILED_TEXT, reason: null })
      }
      // A successful write refreshes the status through its keys. After a failure what is on
      // screen may be out of date, above all when the backend says nothing was connected, so it is
      // read again here.
      status.refresh()
    },
  }
}
