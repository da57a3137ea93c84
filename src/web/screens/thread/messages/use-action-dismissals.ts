import { RegistryContext } from "@effect/atom-react"
import { use, useCallback, useState } from "react"
import type { ActionCardAction, ConnectorSuggestionAction } from "#web/api/actions/action-records.ts"
import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import { isConnectGoogleCalendarAction } from "#web/api/calendar/connect-calendar-action.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { useStableHandlers } from "#web/base/use-stable-handlers.ts"
import { focusActiveComposer } from "#web/conversation/composer/composer-focus.ts"
import { useConnectorSuggestionOutcome } from "#web/conversation/thread/use-connector-suggestion-outcome.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { actionKey, withDismissedActions } from "./action-dismissals.ts"

const patchMessageActions = ApiClient.mutation(ThreadsGroup, "patchMessageActions")

const NO_KEYS: ReadonlySet<string> = new Set()

interface ActionDismissalsOptions {
  readonly threadId: string
  /** From `useThreadConversation`. */
  readonly displayMessages: ReadonlyArray<DisplayMessage>
}

/** Closes cards in a thread's messages: at once, and again open if the backend doesn't store it. */
export const useActionDismissals = ({ displayMessages, threadId }: ActionDismissalsOptions) => {
  const registry = use(RegistryContext)
  const recordOutcome = useConnectorSuggestionOutcome()
  // Kept when another thread is shown: the keys name messages.
  const [dismissedKeys, setDismissedKeys] = useState(NO_KEYS)

  /** Answers whether the backend has stored it. */
  const dismiss = async (
    name: string,
    messageId: string,
    isWanted: (action: ConversationalAction) => boolean,
    expectedType?: ConversationalAction["type"],
  ): Promise<boolean> => {
    const actions = displayMessages.find(({ id }) => id === messageId)?.actions
    const actionIndex = actions?.findIndex(isWanted) ?? -1
    if (actionIndex < 0) return false
    const key = actionKey(messageId, actionIndex)
    setDismissedKeys((held) => new Set(held).add(key))
    focusActiveComposer() // The button that had the focus is gone.

    const updates = [{ actionIndex, status: "dismissed" as const, ...(expectedType && { expectedType }) }]
    const send = () => patchMessageActions({ path: { id: threadId, messageId }, payload: { updates } })
    const result = await runWrite(registry, send, { key: "message-actions" })
    if (!result.ok && result.isAbandoned) return false
    const stored = result.ok ? result.value.actions?.[actionIndex] : undefined
    if (stored && isWanted(stored) && "status" in stored && stored.status === "dismissed") return true
    setDismissedKeys((held) => new Set([...held].filter((other) => other !== key)))
    console.warn(`Failed to mark ${name} as dismissed`, { threadId, messageId })
    return false
  }

  const handlers = useStableHandlers({
    /** Only the offer to connect the calendar can be dismissed. */
    onActionCardDismiss: (messageId: string, { ctaAction }: ActionCardAction): void => {
      if (!isConnectGoogleCalendarAction(ctaAction)) return
      void dismiss(
        "calendar-connect action",
        messageId,
        (action) => action.type === "action_card" && action.ctaAction === ctaAction,
      )
    },

    onConnectorSuggestionDismiss: async (
      messageId: string,
      { family, kind, suggestionId }: ConnectorSuggestionAction,
    ): Promise<void> => {
      const type = "connector_suggestion"
      const isWanted = (action: ConversationalAction) => action.type === type && action.suggestionId === suggestionId
      if (!(await dismiss("connector suggestion", messageId, isWanted, type))) return
      getAnalytics().trackEvent("connector.suggestion.closed", { suggestionId, family, kind })
      void recordOutcome(suggestionId, { outcome: "closed" })
    },
  })

  return {
    ...handlers,
    withDismissals: useCallback(
      (messages: ReadonlyArray<DisplayMessage>) => withDismissedActions(messages, dismissedKeys),
      [dismissedKeys],
    ),
  }
}
