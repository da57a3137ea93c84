import { type ComponentProps, useMemo } from "react"
import { useExportCapableConnectors } from "#web/connectors/export/export-targets.ts"
import { activeQuestionSequence } from "#web/conversation/cards/question-sequence.ts"
import type { ThreadConversation } from "#web/conversation/engine/use-thread-conversation.ts"
import type { MessageListProps } from "#web/conversation/messages/list/message-list.tsx"
import type { StreamingReply } from "#web/conversation/messages/reply/streaming-reply.tsx"
import { useLinkActions } from "#web/conversation/thread/use-link-actions.ts"
import type { AgendaState } from "#web/library/agenda/use-meeting-agenda.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { usePracticeCall } from "#web/threads/practice/use-practice-call.ts"
import { usePracticeEndRouting } from "#web/threads/practice/use-practice-end-routing.ts"
import type { ThreadCall } from "../call/thread-call.ts"
import type { useSideSurfaces } from "../side/use-side-surfaces.ts"
import { useActionCardCta } from "./use-action-card-cta.ts"
import { useActionDismissals } from "./use-action-dismissals.ts"
import { useApprovals } from "./use-approvals.ts"
import { useDrillDown } from "./use-drill-down.ts"
import { useMessageExtras } from "./use-message-extras.tsx"

interface Options {
  readonly threadId: string
  readonly conversation: ThreadConversation
  readonly call: ThreadCall
  readonly side: ReturnType<typeof useSideSurfaces>
  readonly onCallActionsEnabled: boolean
  /** Null where agendas are off. */
  readonly agendaState: AgendaState | null
  /** The stored ones that are shown. */
  readonly messages: ReadonlyArray<DisplayMessage>
  /** Every stored one. */
  readonly allMessages: ReadonlyArray<DisplayMessage>
  readonly onRefreshMessages: () => void
}

/** The messages of a thread as its screen shows them, and what the user can do in them. */
export const useThreadMessages = (options: Options) => {
  const { agendaState, call, conversation, messages, onCallActionsEnabled, onRefreshMessages, side, threadId } = options
  const { agent, displayMessages } = conversation
  const isBusy = agent.isGenerating || call.isBusy

  const { drillDownMessage, ...drillDown } = useDrillDown({
    threadId,
    messages,
    onRefreshMessages,
    onCancelGeneration: agent.cancel,
  })
  const { withDismissals, ...dismissals } = useActionDismissals({ threadId, displayMessages })
  const { toVisibleMessages } = call
  const visibleMessages = useMemo(
    () => withDismissals(toVisibleMessages(displayMessages, drillDownMessage)),
    [displayMessages, drillDownMessage, toVisibleMessages, withDismissals],
  )

  const { isWaitingOnUser, ...approvals } = useApprovals({
    threadId,
    messages: visibleMessages,
    isBusy,
    agent,
    pendingUserMessageId: conversation.pendingUserMessage?.id ?? null,
  })
  const extras = useMessageExtras({
    threadId,
    messages: options.allMessages,
    exportConnectors: useExportCapableConnectors(),
    artifactExport: side.artifactExport,
  })
  const onChipSelect = usePracticeEndRouting(threadId, usePracticeCall(threadId), conversation.handleChipSelect, () => {
    onRefreshMessages()
    agendaState?.refresh()
  })

  const shared = {
    threadId,
    isDrillDownInProgress: drillDown.isDrillDownInProgress,
    promptCardsEnabled: onCallActionsEnabled,
    onActionCardCta: useActionCardCta(conversation.handleActionCardCta),
    onArtifactClick: side.onArtifactClick,
    onChipSelect,
    onLinkAction: useLinkActions().handleLink,
    onPromptCardDrillDown: drillDown.onPromptCardDrillDown,
    renderArtifactActions: extras.renderArtifactActions,
  }
  const list: MessageListProps = {
    ...shared,
    ...approvals,
    ...dismissals,
    ...drillDown,
    ...extras,
    messages: visibleMessages,
    isGenerating: isBusy,
    isTurnGenerating: agent.isGenerating,
    resolutionMap: side.resolutionMap,
    onCallActionsEnabled,
    agendaEnabled: agendaState !== null,
    agendaId: agendaState?.isLoading || agendaState?.hasError ? undefined : (agendaState?.agenda?.id ?? null),
    agendaName: side.agendaName,
    onAgendaClick: side.openAgenda,
    promptCardMetaMap: call.promptCardMetaMap,
    liveCallSuggestionFeedback: call.liveCallSuggestionFeedback,
    onLiveCallSuggestionFeedback: call.onLiveCallSuggestionFeedback,
    onLiveCallSuggestionTellMeMore: call.onLiveCallSuggestionTellMeMore,
    inlineMessages: call.inlineMessages,
    attributionSurface: "destination",
  }
  const reply: ComponentProps<typeof StreamingReply> = {
    ...shared,
    agent,
    artifactMap: side.artifactMap,
    isWaitingOnUser,
    onRetry: conversation.handleRetry,
  }
  return {
    visibleMessages,
    isBusy,
    /** The assistant's open questions. */
    sequence: useMemo(() => activeQuestionSequence(visibleMessages), [visibleMessages]),
    list,
    reply,
  }
}
