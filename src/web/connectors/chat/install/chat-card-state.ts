import type { ChatConnectionStatus } from "#web/api/chat/chat-connection.ts"

/** "step1": the user's own connection works, and the bot isn't installed. */
export type ChatCardState = "error" | "disconnected" | "connected" | "pending" | "step1"

export const chatCardState = (
  status: Pick<ChatConnectionStatus, "userConnected" | "workspaceInstalled"> | null,
  shareLinkPending: boolean,
  statusUnconfirmed: boolean,
): ChatCardState => {
  if (statusUnconfirmed) return "error"
  if (!status?.userConnected) return "disconnected"
  if (status.workspaceInstalled) return "connected"
  return shareLinkPending ? "pending" : "step1"
}
