import { useMemo } from "react"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { activeQuestionSequence } from "#web/conversation/cards/question-sequence.ts"
import { useThreadConversation } from "#web/conversation/engine/use-thread-conversation.ts"
import { MessageAnnouncer } from "#web/conversation/messages/announcements/message-announcer.tsx"
import { connectorToolCalls, messageConnectorProviders } from "#web/conversation/messages/trace/message-trace.ts"
import { SearchTrace } from "#web/conversation/messages/trace/search-trace.tsx"
import { useLinkActions } from "#web/conversation/thread/use-link-actions.ts"
import { useMessageArtifacts } from "#web/conversation/thread/use-message-artifacts.ts"
import { useThreadEvents } from "#web/conversation/thread/use-thread-events.ts"
import { type DisplayMessage, toDisplayMessages } from "#web/threads/messages/display-message.ts"
import { type ThreadState, useThread } from "#web/threads/use-thread.ts"
import { NO_CALL } from "../thread/call/thread-call.ts"
import { useActionCardCta } from "../thread/messages/use-action-card-cta.ts"
import { useActionDismissals } from "../thread/messages/use-action-dismissals.ts"
import { useApprovals } from "../thread/messages/use-approvals.ts"
import { CancelUnconfirmedNotice } from "../thread/view/cancel-unconfirmed-notice.tsx"
import { ConversationLog } from "../thread/view/conversation-log.tsx"
import { ThreadComposer } from "../thread/view/thread-composer.tsx"
import { useOpenRunArtifact } from "./use-open-run-artifact.ts"

const renderSearchTrace = (message: DisplayMessage) => (
  <SearchTrace toolCalls={connectorToolCalls(message)} connectorProviders={messageConnectorProviders(message)} />
)

const LoadedThread = ({ threadId, stored }: { readonly threadId: string; readonly stored: ThreadState }) => {
  const { isMessagesLoading, refresh } = stored
  const workspaceId = stored.thread?.workspaceId ?? null
  const messages = useMemo(() => toDisplayMessages(stored.messages), [stored.messages])
  const conversation = useThreadConversation({
    threadId,
    workspaceId,
    messages,
    onRefreshMessages: refresh,
    messagesLoading: isMessagesLoading,
    hasPersistedHistory: messages.length > 0,
    checkActiveGeneration: true,
  })
  const { agent, handleActionCardCta, handleChipSelect } = conversation
  const { isGenerating } = agent
  const { withDismissals, ...dismissals } = useActionDismissals({
    threadId,
    displayMessages: conversation.displayMessages,
  })
  const displayMessages = useMemo(
    () => withDismissals(conversation.displayMessages),
    [conversation.displayMessages, withDismissals],
  )
  const { artifactMap, resolutionMap } = useMessageArtifacts(threadId, displayMessages)
  const { isWaitingOnUser, ...approvals } = useApprovals({
    threadId,
    messages: displayMessages,
    isBusy: isGenerating,
    agent,
    pendingUserMessageId: conversation.pendingUserMessage?.id ?? null,
  })
  const handlers = {
    onActionCardCta: useActionCardCta(handleActionCardCta),
    onArtifactClick: useOpenRunArtifact(),
    onChipSelect: handleChipSelect,
    onLinkAction: useLinkActions().handleLink,
  }
  return (
    <>
      <ConversationLog
        startsAtTop
        list={{
          ...handlers,
          ...approvals,
          ...dismissals,
          threadId,
          messages: displayMessages,
          isGenerating,
          resolutionMap,
          renderSearchTraceForMessage: renderSearchTrace,
          hasOlderMessages: stored.hasMoreMessages,
          onLoadOlderMessages: stored.loadOlderMessages,
          isLoadingOlder: stored.isLoadingOlder,
          loadOlderError: stored.loadOlderError,
        }}
        reply={{ ...handlers, threadId, agent, artifactMap, isWaitingOnUser, onRetry: conversation.handleRetry }}
      />
      <MessageAnnouncer messages={displayMessages} messagesLoading={isMessagesLoading} artifactMap={artifactMap} />
      {agent.cancelUnconfirmed && <CancelUnconfirmedNotice />}
      <ThreadComposer
        threadId={threadId}
        workspaceId={workspaceId}
        conversation={conversation}
        call={NO_CALL}
        isBusy={isGenerating}
        sequence={useMemo(() => activeQuestionSequence(displayMessages), [displayMessages])}
        prompts={[]}
        visiblePromptCount={1}
        guidance={null}
        leadingSlot={null}
      />
    </>
  )
}

/** The thread in which a run worked, where the user can answer it. Key it by the thread. */
export const RunThreadView = ({ threadId }: { readonly threadId: string }) => {
  const stored = useThread(threadId)
  useThreadEvents(threadId, { onMessageEnd: stored.refresh })
  if (stored.error) {
    return (
      <FailureNotice className="m-auto" onRetry={stored.isNotFound ? undefined : stored.refresh}>
        {stored.error.message}
      </FailureNotice>
    )
  }
  return stored.isLoading ? (
    <Spinner label="Loading the conversation" className="m-auto" />
  ) : (
    <LoadedThread threadId={threadId} stored={stored} />
  )
}
