import { useNavigate } from "@tanstack/react-router"
import { useCallback, useMemo } from "react"
import { useOnboardingStatus } from "#web/account/use-onboarding-status.ts"
import { calendarEventIdFromThreadKey } from "#web/api/threads/thread-key.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import type { FirstTurnOptions } from "#web/conversation/engine/use-first-turn.ts"
import { useNewThreadEvents } from "#web/threads/events/use-new-thread-events.ts"
import { toAllDisplayMessages, toDisplayMessages } from "#web/threads/messages/display-message.ts"
import { useThreadReadMarking } from "#web/threads/nav/use-thread-read-marking.ts"
import { useThreadsList } from "#web/threads/nav/use-threads-list.ts"
import { useThread } from "#web/threads/use-thread.ts"
import { useCallPanelSearchSync } from "./use-call-panel-search-sync.ts"

/** What a thread's URL can ask for. */
export interface ThreadSearch extends Pick<
  FirstTurnOptions,
  "attachmentTransferId" | "autoInitiate" | "initialAttachments" | "initialMessage"
> {
  readonly sessionId?: string | undefined
  readonly tab?: string | undefined
}

/** Loads a thread for its page, marks it as read, and gives the props of `ThreadView` that both thread pages share. */
export const useThreadScreen = (threadId: string, search: ThreadSearch) => {
  const loaded = useThread(threadId)
  const { messages: records, refresh: refreshThread, thread } = loaded
  const { refresh: refreshList } = useThreadsList()
  const { isComplete, isLoading: isOnboardingLoading } = useOnboardingStatus()
  const navigate = useNavigate()
  useThreadReadMarking(threadId)
  useNewThreadEvents((events) => {
    const mayHaveChanged = events.some(
      (event) =>
        event.type === "thread_list_changed" || (event.type === "thread_titled" && event.threadId === threadId),
    )
    if (mayHaveChanged) refreshThread()
  })

  const stripSearchKey = useCallback(
    (key: "artifactId" | "sessionId") =>
      logRejection(navigate({ to: ".", search: (held: object) => ({ ...held, [key]: undefined }), replace: true })),
    [navigate],
  )
  useCallPanelSearchSync(search.sessionId, threadId, search.tab, () => stripSearchKey("sessionId"))

  const messages = useMemo(() => toDisplayMessages(records), [records])
  const allMessages = useMemo(() => toAllDisplayMessages(records), [records])
  const { attachmentTransferId, autoInitiate, initialAttachments, initialMessage } = search
  return {
    loaded,
    isOnboarded: isComplete,
    stripSearchKey,
    view: {
      threadId,
      threadTitle: thread?.title ?? null,
      calendarEventId: calendarEventIdFromThreadKey(thread?.externalKey ?? null),
      messages,
      allMessages,
      messagesLoading: loaded.isMessagesLoading,
      hasPersistedHistory: records.length > 0,
      olderMessages: {
        hasOlderMessages: loaded.hasMoreMessages,
        onLoadOlderMessages: loaded.loadOlderMessages,
        isLoadingOlder: loaded.isLoadingOlder,
        loadOlderError: loaded.loadOlderError,
      },
      onRefreshMessages: () => {
        refreshThread()
        refreshList()
      },
      checkActiveGeneration: !initialMessage && !autoInitiate,
      showFeedback: isOnboardingLoading ? undefined : isComplete,
      attachmentTransferId,
      autoInitiate,
      initialAttachments,
      initialMessage,
    },
  }
}
