import { createContext, type ReactNode, use } from "react"
import type { ChatChipActions } from "./use-chat-chip-actions.ts"

const ChatChipActionsContext = createContext<ChatChipActions | null>(null)

export const ChatChipActionsProvider = (props: {
  readonly actions: ChatChipActions | null
  readonly children: ReactNode
}) => <ChatChipActionsContext value={props.actions}>{props.children}</ChatChipActionsContext>

/** Null outside the signed-in shell, and until the shell has loaded its meeting actions. */
export const useChatChipActionsContext = (): ChatChipActions | null => use(ChatChipActionsContext)
