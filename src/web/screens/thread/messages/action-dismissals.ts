import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"

/** An action has no id, and keeps its place in its message. */
export const actionKey = (messageId: string, actionIndex: number): string => `${messageId}:${actionIndex}`

type DismissibleAction = Extract<ConversationalAction, { readonly type: "action_card" | "connector_suggestion" }>

const isDismissible = (action: ConversationalAction): action is DismissibleAction =>
  action.type === "action_card" || action.type === "connector_suggestion"

/** The messages as they are once the backend has stored the dismissals. Those without one stay the same objects. */
export const withDismissedActions = (
  messages: ReadonlyArray<DisplayMessage>,
  dismissedKeys: ReadonlySet<string>,
): ReadonlyArray<DisplayMessage> => {
  if (dismissedKeys.size === 0) return messages
  return messages.map((message) => {
    const isDismissed = (_: ConversationalAction, index: number) => dismissedKeys.has(actionKey(message.id, index))
    if (!message.actions?.some(isDismissed)) return message
    const actions = message.actions.map((action, index) =>
      isDismissible(action) && isDismissed(action, index) ? { ...action, status: "dismissed" as const } : action,
    )
    return { ...message, actions }
  })
}
