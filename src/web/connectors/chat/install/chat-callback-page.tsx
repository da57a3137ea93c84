import { ConnectionReceivedScreen } from "#web/account/connection-received-screen.tsx"
import type { CallbackParams } from "#web/base/oauth-callback.ts"
import { pageOrigin } from "#web/base/page-origin.ts"
import { acceptedReturnPath } from "#web/base/same-origin-path.ts"
import { truncateForDisplay } from "../../approval/approval-rules.ts"
import { CONNECTION_UNVERIFIED_MESSAGE } from "../../data-sources/connection-messages.ts"
import {
  CONNECTION_NOT_COMPLETED_MESSAGE,
  relayedMessage,
  sentToDesktopMessage,
} from "../../oauth/callback-messages.ts"
import { ConnectionFailedPage, WaitingPage } from "../../oauth/callback-screens.tsx"
import { followOAuthBounce, originFromState, resolveOAuthBounce } from "../../oauth/oauth-bounce.ts"
import { broadcastOAuthResult, isOAuthPopupWithOpener, postOAuthRelay } from "../../oauth/oauth-relay.ts"
import { CONNECTORS_SETTINGS_PATH } from "../../oauth/return-path.ts"
import { type CallbackEnding, failed, received, useOAuthReturn, WAITING } from "../../oauth/use-oauth-return.ts"
import { chatFlow, chatOAuthStateMatches, clearChatOAuthState, isChatInstallPopup } from "./chat-flow.ts"
import { useCompleteChatOAuth } from "./use-complete-chat-oauth.ts"

const LOG_LABEL = "chat OAuth callback"

/** Null when the flow began in this tab. */
const passOn = (code: string, state: string): CallbackEnding | null => {
  const bounce = resolveOAuthBounce({
    encodedOrigin: originFromState(state),
    currentOrigin: pageOrigin(),
    callbackRoute: "auth/chat/callback",
    desktopCallbackRoute: "auth/chat/slack/callback",
    forwardParams: new URLSearchParams({ code, state }),
    logLabel: LOG_LABEL,
  })
  if (bounce.kind !== "same-origin") {
    if (bounce.kind === "reject" || !followOAuthBounce(bounce, LOG_LABEL))
      return failed(CONNECTION_NOT_COMPLETED_MESSAGE)
    return bounce.isDesktop ? received(sentToDesktopMessage("Slack")) : WAITING
  }
  if (!isOAuthPopupWithOpener() && !isChatInstallPopup()) return null
  postOAuthRelay({ feature: "chat", code, state })
  return received(relayedMessage("chat"))
}

const finishChatReturn = async (
  { code, error, state }: CallbackParams,
  completeConnection: ReturnType<typeof useCompleteChatOAuth>["completeConnection"],
): Promise<CallbackEnding> => {
  if (error) {
    if (!isOAuthPopupWithOpener()) return failed(`Authorization was denied (${truncateForDisplay(error)}).`)
    window.close()
    return WAITING
  }
  if (!state) return failed(CONNECTION_NOT_COMPLETED_MESSAGE)
  const passedOn = code && passOn(code, state)
  if (passedOn) return passedOn

  const provider = chatFlow.provider.read()
  if (!provider) {
    // Another tab may hold the flow: not every browser gives a popup a copy of the storage.
    if (code) broadcastOAuthResult({ feature: "chat", code, state })
    return failed("OAuth session expired. Please return to Settings and try connecting again.")
  }
  if (!code) return failed("Missing authorization code in callback.")
  if (!chatOAuthStateMatches(state)) return failed(CONNECTION_UNVERIFIED_MESSAGE)

  const result = await completeConnection(provider, code, state)
  if (!result.ok) return failed("Failed to complete chat connection. Please try again.")
  const returnPath = acceptedReturnPath(result.value.redirectTo) ?? acceptedReturnPath(chatFlow.returnPath.read())
  clearChatOAuthState()
  return { kind: "leave", returnPath: returnPath ?? CONNECTORS_SETTINGS_PATH }
}

const ChatReturn = ({ search }: { readonly search: CallbackParams }) => {
  const { completeConnection } = useCompleteChatOAuth()
  const view = useOAuthReturn(() => finishChatReturn(search, completeConnection), {
    message: "This is taking longer than expected. Please return to Settings and try again.",
    log: () => console.warn(`${LOG_LABEL}: same-tab exchange timed out`),
  })
  if (view.kind === "waiting") {
    return <WaitingPage heading="Finishing chat connection" text="Please wait while we link your account…" />
  }
  if (view.kind === "received") return <ConnectionReceivedScreen message={view.message} />
  return <ConnectionFailedPage message={view.message} showsReference={false} />
}

/** Where Slack returns to after the install of the workspace's bot. */
export const ChatCallbackPage = ({ search }: { readonly search: CallbackParams }) => (
  <ChatReturn key={search.code || search.error} search={search} />
)
