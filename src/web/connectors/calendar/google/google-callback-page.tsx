/*
 * Finishes Google's OAuth redirect in whichever window it lands. A popup only relays the code and
 * state, since the exchange belongs to the tab that holds the verifier; a tab that started the
 * flow itself sends the exchange, waits for its outcome and leaves for the stored return path.
 * `finishGoogleReturn` decides between these, and `useOAuthReturn` turns its ending into a view or
 * a navigation.
 */
import { RegistryContext } from "@effect/atom-react"
import { type AnyRouter, useRouter } from "@tanstack/react-router"
import type { AtomRegistry } from "effect/reactivity"
import { use } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { ConnectionReceivedScreen } from "#web/account/connection-received-screen.tsx"
import type { CallbackParams } from "#web/base/oauth-callback.ts"
import { taggedErrorMessage } from "#web/base/tagged-error-message.ts"
import { relayedMessage, TAKING_LONGER_MESSAGE } from "../../oauth/callback-messages.ts"
import { ConnectingPage, ConnectionFailedPage } from "../../oauth/callback-screens.tsx"
import { broadcastOAuthResult, isOAuthPopupWithOpener, postOAuthRelay } from "../../oauth/oauth-relay.ts"
import { type CallbackEnding, failed, received, useOAuthReturn } from "../../oauth/use-oauth-return.ts"
import { bounceCalendarReturn } from "../calendar-bounce.ts"
import { WATCH_SETUP_FAILED_TEXT } from "../calendar-failures.ts"
import { completeGoogleFlow, isGoogleFlowPopup, nextGoogleCompletion, takeGoogleReturnPath } from "./google-flow.ts"

const GOOGLE_CONNECT_FAILED_TEXT = "Failed to connect Google account."

/**
 * Keyed by the `error` parameter of the redirect; a code that isn't listed gets the general text
 * in `finishGoogleReturn`.
 */
const GOOGLE_OAUTH_ERROR_TEXTS: ReadonlyMap<string, string> = new Map([
  ["access_denied", "Google access was denied. You can try again from Settings."],
  ["temporarily_unavailable", "Google is temporarily unavailable. Please try again."],
])

export const googleConnectErrorText = (error: unknown): string =>
  taggedErrorMessage(error, ["CalendarAlreadyConnected"]) ?? GOOGLE_CONNECT_FAILED_TEXT

/** For a return that this tab can't act on: the page waits until its time limit offers the way back. */
const keepWaiting = () => new Promise<never>(() => {})

interface Page {
  readonly registry: AtomRegistry.AtomRegistry
  readonly query: string
  readonly onWatchSetupFailed: () => void
}

/**
 * The order of the checks matters: a refusal carries no code, so `error` is looked at first, and
 * the bounce and the popup relay come before `completeGoogleFlow`, which uses up the stored state
 * and verifier.
 */
const finishGoogleReturn = async ({ code, error, state }: CallbackParams, page: Page): Promise<CallbackEnding> => {
  if (error) return failed(GOOGLE_OAUTH_ERROR_TEXTS.get(error) ?? "Google OAuth error. Please try again.")
  if (!code || !state) return keepWaiting()
  const bounced = bounceCalendarReturn("google", page.query)
  if (bounced) return bounced
  // Either sign is enough. The second still works when the opener is gone: the popup's storage
  // holds a return path but no state, while the tab that started the flow still has its state and
  // goes on to the exchange.
  if (isOAuthPopupWithOpener() || isGoogleFlowPopup()) {
    postOAuthRelay({ feature: "google", code, state })
    return received(relayedMessage("Google"))
  }

  const sent = completeGoogleFlow(page.registry, { code, state })
  // A failure here means that nothing was sent: the state didn't match the stored one, or the
  // verifier was missing.
  if (sent._tag === "failure") return failed(sent.error)
  if (sent._tag === "pending") {
    // Another tab may hold the flow: not every browser gives a popup a copy of the storage.
    broadcastOAuthResult({ feature: "google", code, state })
    return keepWaiting()
  }
  const returnPath = takeGoogleReturnPath()
  // There must be no `await` between `completeGoogleFlow` and this call. The exchange has already
  // reset the outcome to null, and the subscription has to be in place before the new outcome is
  // set, or the promise would miss it.
  const outcome = await nextGoogleCompletion(page.registry)
  // Tested before `kind`, because a failed watch setup is also recorded as a "failure" although
  // the calendar is connected. It gets a toast, and the page still leaves for the return path.
  if (outcome.watchSetupFailed) page.onWatchSetupFailed()
  else if (outcome.kind === "failure") return failed(googleConnectErrorText(outcome.error))
  return { kind: "leave", returnPath }
}

const GoogleReturn = ({ search }: { readonly search: CallbackParams }) => {
  const registry = use(RegistryContext)
  const router: AnyRouter = useRouter()
  const { showToast } = useGlobalToast()
  const onWatchSetupFailed = () => showToast({ variant: "error", title: WATCH_SETUP_FAILED_TEXT })
  // The query string is read from the router inside the callback, so it is the one current when
  // the return is handled.
  const view = useOAuthReturn(
    () => finishGoogleReturn(search, { registry, query: router.history.location.search, onWatchSetupFailed }),
    { message: TAKING_LONGER_MESSAGE, log: () => console.warn("google OAuth callback: same-tab exchange timed out") },
  )
  if (view.kind === "waiting") return <ConnectingPage label="your Google account" />
  if (view.kind === "received") return <ConnectionReceivedScreen message={view.message} />
  return <ConnectionFailedPage message={view.message} />
}

/** Where Google's consent page returns to. */
export const GoogleCallbackPage = ({ search }: { readonly search: CallbackParams }) => (
  <GoogleReturn key={search.code || search.error} search={search} />
)
