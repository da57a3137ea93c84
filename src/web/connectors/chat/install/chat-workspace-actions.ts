import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import { ChatGroup } from "#web/api/chat/chat-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { pageOrigin } from "#web/base/page-origin.ts"
import { CONNECT_START_FAILED_MESSAGE, CONNECT_STORAGE_FAILED_MESSAGE } from "../../data-sources/connection-messages.ts"
import { isHttpsUrl, navigateOAuthWindow, openOAuthPopup } from "../../oauth/oauth-window.ts"
import { currentReturnPath } from "../../oauth/return-path.ts"
import { chatFlow, clearChatOAuthState } from "./chat-flow.ts"
import { CHAT_STATUS_KEYS } from "./use-complete-chat-oauth.ts"

export const SHARE_LINK_FAILED_TEXT = "Failed to generate share link"

const initiate = ApiClient.mutation(ChatGroup, "initiateWorkspaceInstall")
const makeShareLink = ApiClient.mutation(ChatGroup, "generateWorkspaceShareLink")
const remove = ApiClient.mutation(ChatGroup, "uninstallWorkspace")

/** Each rejects on failure: run them through `useWrite`. */
export const chatWorkspaceActions = {
  /** Call it in the click itself, which opens the popup. It resolves once the browser is on its way to the provider. */
  connect: async (provider: ChatProvider): Promise<void> => {
    // A popup starts with a copy of this tab's storage, and must not take an abandoned flow for its own.
    clearChatOAuthState()
    const returnPath = currentReturnPath()
    // Before the popup opens, which `isChatInstallPopup` relies on.
    const isStored = chatFlow.provider.write(provider) && chatFlow.returnPath.write(returnPath)
    const popup = openOAuthPopup()
    try {
      if (!isStored) throw new Error(CONNECT_STORAGE_FAILED_MESSAGE)
      const { authUrl } = await initiate({ path: { provider }, payload: { returnPath, origin: pageOrigin() } })
      if (!isHttpsUrl(authUrl)) throw new Error(CONNECT_START_FAILED_MESSAGE)
      // Without the stored state no return would be accepted.
      if (!chatFlow.state.write(new URL(authUrl).searchParams.get("state")))
        throw new Error(CONNECT_STORAGE_FAILED_MESSAGE)
      navigateOAuthWindow(popup, authUrl)
    } catch (error) {
      popup?.close()
      clearChatOAuthState()
      throw error
    }
  },

  generateShareLink: async (provider: ChatProvider) => {
    const link = await makeShareLink({ path: { provider }, payload: { returnPath: currentReturnPath() } })
    if (!isHttpsUrl(link.url)) throw new Error(SHARE_LINK_FAILED_TEXT)
    return link
  },

  uninstall: (provider: ChatProvider, platformWorkspaceId: string) =>
    remove({ path: { provider, platformWorkspaceId }, reactivityKeys: CHAT_STATUS_KEYS }),
}
