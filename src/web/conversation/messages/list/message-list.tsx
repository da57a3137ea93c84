import { Fragment, memo, type ReactNode, useMemo } from "react"
import { cn } from "#design-system/styles/cn.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import { useStableHandlers } from "#web/base/use-stable-handlers.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import type { MessageCardsProps } from "../../cards/message-cards.tsx"
import { MESSAGE_ENTRANCE, MESSAGE_STACK, REPLY_WIDTH } from "../message-classes.ts"
import { isAgendaRefStale, isPostCallPair, type ResolutionMap } from "../references/reference-rules.ts"
import { ListChunk } from "./list-chunk.tsx"
import { type ListEntry, useListEntries } from "./list-entries.ts"
import { LoadOlderMessages } from "./load-older-messages.tsx"
import { MessageBlock, type MessageBlockProps, type MessageHandlers, type MessageSlots } from "./message-block.tsx"
import { MessageBubble } from "./message-bubble.tsx"
import {
  cardActionsOf,
  feedbackRowOf,
  feedbackTargetOf,
  isPendingMessage,
  isPromptCard,
  latestChipsOf,
} from "./message-rules.ts"
import { useStagedMount } from "./use-staged-mount.ts"

/** A shorter list is cheap enough whole. A skipped chunk learns of a new width only when it is scrolled to. */
const LONG_LIST = 100
/** The last chunks are never skipped, so the end of the list is where it seems to be. */
const LIVE_CHUNKS = 2

const PostMeetingUpdateCard = optionalOnDemand(
  async () => (await import("../annotations/post-meeting-update-card.tsx")).PostMeetingUpdateCard,
  isDesktopApp,
)

export const renderPostMeetingUpdateMessage = (content: string, card: ReactNode): ReactNode => (
  <div data-testid="post-meeting-update-message" className={cn(MESSAGE_STACK, MESSAGE_ENTRANCE)}>
    {/* oxlint-disable-next-line jsx-a11y/aria-role -- the speaker, not an ARIA role */}
    <MessageBubble role="assistant" content={content} />
    <div className={REPLY_WIDTH}>{card}</div>
  </div>
)

type CardState = Pick<
  MessageCardsProps,
  | "isActionInProgress"
  | "isDrillDownInProgress"
  | "isTurnGenerating"
  | "liveCallSuggestionFeedback"
  | "promptCardMetaMap"
  | "promptCardsEnabled"
>

export interface MessageListProps extends MessageHandlers, MessageSlots, CardState {
  readonly threadId: string
  /** Oldest first. */
  readonly messages: ReadonlyArray<DisplayMessage>
  /** The assistant or an in-call action is busy. */
  readonly isGenerating: boolean
  /** From `useMessageArtifacts`. Null where messages show no artifacts. */
  readonly resolutionMap: ResolutionMap | null
  readonly calendarEventId?: string | null | undefined

  /** By message id. */
  readonly approvalOutcomes?: ReadonlyMap<string, MessageCardsProps["approvalOutcome"]> | undefined
  /** The message whose card is streaming a drill-down. */
  readonly streamingCardMessageId?: string | null | undefined
  /** By message id: elements that are drawn in place of those messages. */
  readonly inlineMessages?: ReadonlyMap<string, ReactNode> | undefined

  /** Agenda references show only with both of these. */
  readonly onCallActionsEnabled?: boolean | undefined
  readonly agendaEnabled?: boolean | undefined
  /** The thread's agenda: null when it has none, and undefined while that is unknown. */
  readonly agendaId?: string | null | undefined
  readonly agendaName?: string | null | undefined

  readonly showFeedback?: boolean | undefined
  readonly hideSourceRefs?: boolean | undefined
  readonly attributionSurface?: string | undefined

  readonly hasOlderMessages?: boolean | undefined
  readonly onLoadOlderMessages?: (() => void) | undefined
  readonly isLoadingOlder?: boolean | undefined
  readonly loadOlderError?: string | null | undefined
}

/** The messages that are special because of their place in the list. */
const landmarksOf = (
  entries: ReadonlyArray<ListEntry>,
  resolutionMap: MessageListProps["resolutionMap"],
  inline: MessageListProps["inlineMessages"],
) => {
  const messages = entries.map(({ message }) => message)
  const isInline = (id: string) => inline?.has(id) ?? false
  const pairs = messages.filter((message) => isPostCallPair(message, resolutionMap))
  return {
    feedbackTargetId: feedbackTargetOf(messages, isInline),
    chips: latestChipsOf(messages),
    newestAgendaId: messages.findLast(({ agendaRef }) => agendaRef)?.agendaRef?.id,
    pairIds: new Set(pairs.map(({ id }) => id)),
    lastPairId: pairs.findLast(({ id }) => !isInline(id))?.id,
  }
}

const blockPropsOf = (
  { isNew, message }: ListEntry,
  list: MessageListProps,
  landmarks: ReturnType<typeof landmarksOf>,
): Omit<MessageBlockProps, "handlers"> => {
  const { agendaId, hideSourceRefs = false, isGenerating, promptCardsEnabled = true, showFeedback = true } = list
  const { agendaRef, artifactIds, id, role } = message
  const isTarget = id === landmarks.feedbackTargetId
  return {
    message,
    threadId: list.threadId,
    animates: isNew && !isPendingMessage(message) && !isPromptCard(message, promptCardsEnabled),
    promptCardsEnabled,
    hideSourceRefs,
    attributionSurface: list.attributionSurface,
    feedback: showFeedback ? feedbackRowOf(message, { isGenerating, isTarget, promptCardsEnabled }) : "none",
    ...(role === "user" && { renderUserMessageFooter: list.renderUserMessageFooter }),
    ...(role === "assistant" && {
      renderSearchTraceForMessage: list.renderSearchTraceForMessage,
      actionsForMessage: list.actionsForMessage,
    }),
    ...(artifactIds && {
      resolutionMap: list.resolutionMap,
      isPostCallPair: landmarks.pairIds.has(id),
      renderArtifactActions: list.renderArtifactActions,
    }),
    ...(agendaRef &&
      list.onCallActionsEnabled &&
      list.agendaEnabled && {
        agenda: isAgendaRefStale(agendaRef.id, agendaId, landmarks.newestAgendaId) ? "stale" : "live",
        agendaName: agendaRef.id === agendaId ? list.agendaName : undefined,
      }),
    ...(cardActionsOf(message).length > 0 && {
      isGenerating,
      isTurnGenerating: list.isTurnGenerating,
      isActionInProgress: list.isActionInProgress,
      isDrillDownInProgress: list.isDrillDownInProgress,
      isPromptCardStreaming: id === list.streamingCardMessageId,
      approvalOutcome: list.approvalOutcomes?.get(id),
      promptCardMetaMap: list.promptCardMetaMap,
      liveCallSuggestionFeedback: list.liveCallSuggestionFeedback,
    }),
    ...(id === landmarks.chips?.messageId && { chips: landmarks.chips.action, isGenerating }),
  }
}

/** The stored and pending messages of one conversation. Put it in a `useConversationScroll` scroller, above `StreamingReply`. */
export const MessageList = memo(function MessageList(props: MessageListProps) {
  const { inlineMessages, isLoadingOlder = false, onLoadOlderMessages, resolutionMap } = props
  const entries = useListEntries(props.messages, isLoadingOlder)
  const waitingCount = useStagedMount(props.threadId, entries.length)
  const landmarks = useMemo(
    () => landmarksOf(entries, resolutionMap, inlineMessages),
    [entries, resolutionMap, inlineMessages],
  )
  const handlers = useStableHandlers({
    onActionCardCta: props.onActionCardCta,
    onActionCardDismiss: props.onActionCardDismiss,
    onAgendaClick: props.onAgendaClick,
    onApprovalDecision: props.onApprovalDecision,
    onArtifactClick: props.onArtifactClick,
    onCancelDrillDownStream: props.onCancelDrillDownStream,
    onChipSelect: props.onChipSelect,
    onConnectorSuggestionDismiss: props.onConnectorSuggestionDismiss,
    onLinkAction: props.onLinkAction,
    onLiveCallSuggestionFeedback: props.onLiveCallSuggestionFeedback,
    onLiveCallSuggestionTellMeMore: props.onLiveCallSuggestionTellMeMore,
    onPromptCardDrillDown: props.onPromptCardDrillDown,
  })

  const drawEntry = (entry: ListEntry) => {
    const { createdAt, id } = entry.message
    if (inlineMessages?.has(id)) {
      return (
        <div
          key={entry.key}
          className={cn(MESSAGE_STACK, REPLY_WIDTH, "empty:hidden", entry.isNew && MESSAGE_ENTRANCE)}
        >
          {inlineMessages.get(id)}
        </div>
      )
    }
    return (
      <Fragment key={entry.key}>
        <MessageBlock {...blockPropsOf(entry, props, landmarks)} handlers={handlers} />
        {id === landmarks.lastPairId && (
          <PostMeetingUpdateCard
            postedAt={createdAt}
            calendarEventId={props.calendarEventId}
            renderMessage={renderPostMeetingUpdateMessage}
          />
        )}
      </Fragment>
    )
  }
  const chunks = [...Map.groupBy(entries.slice(waitingCount), ({ chunk }) => chunk)]
  const isLong = entries.length > LONG_LIST && waitingCount === 0

  return (
    <div>
      {props.hasOlderMessages && onLoadOlderMessages && (
        <LoadOlderMessages isLoading={isLoadingOlder} error={props.loadOlderError} onLoad={onLoadOlderMessages} />
      )}
      {chunks.map(([key, members], index) => (
        <ListChunk key={key} maySkip={isLong && index < chunks.length - LIVE_CHUNKS}>
          {members.map(drawEntry)}
        </ListChunk>
      ))}
    </div>
  )
})
