import { Schema } from "effect"
import { ChatProvider } from "#web/api/chat/chat-connection.ts"
import { storedValue } from "#web/base/storage/persisted-atom.ts"

export const CHAT_OAUTH_PROVIDER_KEY = "chat_oauth_provider"
export const CHAT_OAUTH_RETURN_PATH_KEY = "chat_oauth_return_path"
export const CHAT_OAUTH_STATE_KEY = "chat_oauth_state"

const PER_TAB = { area: "session", perUser: true } as const

/** The install that this tab started. */
export const chatFlow = {
  provider: storedValue({ key: CHAT_OAUTH_PROVIDER_KEY, schema: ChatProvider, ...PER_TAB }),
  returnPath: storedValue({ key: CHAT_OAUTH_RETURN_PATH_KEY, schema: Schema.String, ...PER_TAB }),
  state: storedValue({ key: CHAT_OAUTH_STATE_KEY, schema: Schema.String, ...PER_TAB }),
}

export const chatOAuthStateMatches = (state: string): boolean => chatFlow.state.read() === state

/**
 * A popup's storage is copied when the provider is stored and the state isn't yet. That tells it apart even after a
 * consent page with a Cross-Origin-Opener-Policy has cut it off from its opener.
 */
export const isChatInstallPopup = (): boolean => chatFlow.provider.read() !== null && chatFlow.state.read() === null

export const clearChatOAuthState = (): void => {
  for (const value of Object.values(chatFlow)) value.write(null)
}
