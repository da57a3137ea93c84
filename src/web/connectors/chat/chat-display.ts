import type { ChatProvider } from "#web/api/chat/chat-connection.ts"

export const CHAT_PROVIDER_DISPLAY: Readonly<Record<ChatProvider, { readonly name: string; readonly icon: string }>> = {
  slack: { name: "Slack", icon: "logos:slack-icon" },
}
