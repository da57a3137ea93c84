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

export const clearChatOAuthState = (): void => {
  for (const value of Object.values(chatFlow)) value.write(null)
}
