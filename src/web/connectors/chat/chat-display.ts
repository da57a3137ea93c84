import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import { ParseError, RequestError, ResponseError } from "#web/api/client/failures.ts"

export const CHAT_PROVIDER_DISPLAY: Readonly<Record<ChatProvider, { readonly name: string; readonly icon: string }>> = {
  slack: { name: "Slack", icon: "logos:slack-icon" },
}

/** The backend words its refusals for the user. The client's own failures are worded for a log. */
export const chatFailureText = (error: unknown, fallback: string): string => {
  const isOwn = error instanceof RequestError || error instanceof ResponseError || error instanceof ParseError
  return (error instanceof Error && !isOwn && error.message) || fallback
}
