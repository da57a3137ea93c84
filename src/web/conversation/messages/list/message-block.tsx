import { memo, type ReactNode, useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { cn } from "#design-system/styles/cn.ts"
import type {
  ActionCardAction,
  ConnectorSuggestionAction,
  SuggestionChipAction,
} from "#web/api/actions/action-records.ts"
import type { ApprovalDecision } from "#web/api/actions/approval.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import type { MessageCardsProps } from "../../cards/message-cards.tsx"
import { SuggestionChips } from "../../cards/suggestion-chips.tsx"
import { MESSAGE_ENTRANCE, MESSAGE_STACK, REPLY_WIDTH } from "../message-classes.ts"
import { ArtifactCardSkeleton } from "../references/artifact-card-skeleton.tsx"
import { ArtifactReferences } from "../references/artifact-references.tsx"
import type { ResolutionMap } from "../references/reference-rules.ts"
import { MessageCardsOnDemand, sectionOnDemand } from "../section-on-demand.tsx"
import { createdSourceItems } from "../sources/source-items.ts"
import { SourcesDisclosure } from "../sources/sources-disclosure.tsx"
import { MessageBubble } from "./message-bubble.tsx"
import { cardActionsOf, type FeedbackRow, hasBubble } from "./message-rules.ts"
import { SystemSeparator } from "./system-separator.tsx"

const AgendaReference = sectionOnDemand(
  "This agenda",
  async () => (await import("../references/agenda-reference.tsx")).AgendaReference,
  <div className={REPLY_WIDTH}>
    <ArtifactCardSkeleton />
  </div>,
)
const CreatedSourceCards = sectionOnDemand(
  "This item",
  async () => (await import("../sources/created-source-cards.tsx")).CreatedSourceCards,
)
const PostedBy = optionalOnDemand(
  async () => (await import("../annotations/posted-by-automation.tsx")).PostedByAutomationAttribution,
)
// Its row has a fixed height, so nothing moves when it arrives.
const MessageFeedback = optionalOnDemand(
  async () => (await import("../../cards/feedback/message-feedback.tsx")).MessageFeedback,
)

// A host's render function may change with every new message. These parts of a block don't depend on it.
const Feedback = memo(MessageFeedback)
const Sources = memo(SourcesDisclosure)

/** What the user does in a message. These may change between renders at no cost. */
export interface MessageHandlers extends Pick<
  MessageCardsProps,
  | "onActionCardCta"
  | "onLinkAction"
  | "onLiveCallSuggestionFeedback"
  | "onLiveCallSuggestionTellMeMore"
  | "onPromptCardDrillDown"
> {
  readonly onChipSelect?: ((label: string, purpose: SuggestionChipAction["purpose"]) => void) | undefined
  readonly onActionCardDismiss?: ((messageId: string, action: ActionCardAction) => void) | undefined
  readonly onConnectorSuggestionDismiss?:
    | ((messageId: string, suggestion: ConnectorSuggestionAction) => void)
    | undefined
  readonly onApprovalDecision?: ((messageId: string, decision: ApprovalDecision) => Promise<unknown>) | undefined
  readonly onCancelDrillDownStream?: (() => void) | undefined
  readonly onArtifactClick?: ((artifactId: string) => void) | undefined
  readonly onAgendaClick?: (() => void) | undefined
}

/** What the host adds to messages. A new function renders again every message that it applies to: memoise them. */
export interface MessageSlots {
  /** Above an assistant's message. */
  readonly renderSearchTraceForMessage?: ((message: DisplayMessage) => ReactNode) | undefined
  /** After an assistant's copy and thumbs, and like them always visible under the newest reply. */
  readonly actionsForMessage?: ((message: DisplayMessage, alwaysVisible: boolean) => ReactNode) | undefined
  readonly renderUserMessageFooter?: ((message: DisplayMessage) => ReactNode) | undefined
  readonly renderArtifactActions?: ((artifactId: string) => ReactNode) | undefined
}

type CardState = Pick<
  MessageCardsProps,
  | "approvalOutcome"
  | "isActionInProgress"
  | "isDrillDownInProgress"
  | "isGenerating"
  | "isPromptCardStreaming"
  | "isTurnGenerating"
  | "liveCallSuggestionFeedback"
  | "promptCardMetaMap"
>

/** Flat, and given only where the message needs them, so that a change renders only the blocks that it concerns. */
export interface MessageBlockProps extends MessageSlots, CardState {
  readonly message: DisplayMessage
  readonly threadId: string
  readonly handlers: MessageHandlers
  readonly animates: boolean
  readonly promptCardsEnabled: boolean
  readonly hideSourceRefs: boolean
  readonly attributionSurface: string | undefined
  readonly feedback: FeedbackRow
  readonly resolutionMap?: ResolutionMap | null | undefined
  readonly isPostCallPair?: boolean | undefined
  readonly agenda?: "live" | "stale" | undefined
  readonly agendaName?: string | null | undefined
  readonly chips?: SuggestionChipAction | undefined
}

const Cards = (props: MessageBlockProps) => {
  const { handlers, isPromptCardStreaming, message } = props
  const { onActionCardDismiss, onApprovalDecision, onConnectorSuggestionDismiss } = handlers
  const { id } = message
  return (
    <MessageCardsOnDemand
      {...props}
      {...handlers}
      actions={cardActionsOf(message)}
      keyPrefix="action"
      messageId={id}
      promptCardContent={message.content}
      promptCardTimestamp={message.createdAt}
      onCancelPromptCardStream={isPromptCardStreaming ? handlers.onCancelDrillDownStream : undefined}
      onActionCardDismiss={onActionCardDismiss && ((action) => onActionCardDismiss(id, action))}
      onConnectorSuggestionDismiss={onConnectorSuggestionDismiss && ((item) => onConnectorSuggestionDismiss(id, item))}
      onApprovalDecision={onApprovalDecision && ((decision) => onApprovalDecision(id, decision))}
    />
  )
}

const Artifacts = ({
  handlers,
  isPostCallPair = false,
  message,
  renderArtifactActions,
  resolutionMap,
}: MessageBlockProps) =>
  message.artifactIds &&
  resolutionMap && (
    <ArtifactReferences
      artifactIds={message.artifactIds}
      resolutionMap={resolutionMap}
      isPostCallPair={isPostCallPair}
      onArtifactClick={handlers.onArtifactClick}
      renderArtifactActions={renderArtifactActions}
    />
  )

const AssistantParts = (props: MessageBlockProps) => {
  const { agenda, chips, feedback, handlers, message, threadId } = props
  const { agendaRef, content, id, postedBy, role, sourceRefs } = message
  const created = createdSourceItems(sourceRefs ?? [])
  return (
    <>
      {postedBy && <PostedBy postedBy={postedBy} surface={props.attributionSurface} />}
      {props.renderSearchTraceForMessage?.(message)}
      {role === "assistant" && hasBubble(message, props.promptCardsEnabled) && (
        <MessageBubble role={role} content={content} />
      )}
      {sourceRefs && !props.hideSourceRefs && <Sources sourceRefs={sourceRefs} />}
      {created.length > 0 && <CreatedSourceCards items={created} />}
      <Artifacts {...props} />
      {agendaRef && agenda && (
        <AgendaReference
          title={agendaRef.title}
          name={props.agendaName}
          isStale={agenda === "stale"}
          createdAt={message.createdAt}
          onClick={handlers.onAgendaClick}
        />
      )}
      {cardActionsOf(message).length > 0 && <Cards {...props} />}
      {feedback !== "none" && (
        <div className="-my-1.5 flex h-8 items-center">
          {feedback !== "reserved" && (
            <>
              <Feedback messageId={id} threadId={threadId} content={content} alwaysVisible={feedback === "always"} />
              {props.actionsForMessage?.(message, feedback === "always")}
            </>
          )}
        </div>
      )}
      {chips && (
        <SuggestionChips
          chips={chips.chips}
          assistId={chips.assistId}
          disabled={props.isGenerating}
          className="mt-1"
          onSelect={(label) => handlers.onChipSelect?.(label, chips.purpose)}
        />
      )}
    </>
  )
}

/** One message with everything that belongs to it. */
export const MessageBlock = memo(function MessageBlock(props: MessageBlockProps) {
  const { message, threadId } = props
  const { attachments, content, createdAt, id, modality, role } = message
  // Decided once: a class that came later would fade in a message that is being read.
  const [animates] = useState(props.animates)

  const reportCopy = () => {
    if (getSelection()?.toString()) getAnalytics().trackEvent("feedback.text.copied", { messageId: id, threadId })
  }
  return (
    <div
      data-message-id={id}
      className={cn("group/message", MESSAGE_STACK, animates && MESSAGE_ENTRANCE)}
      onCopy={role === "assistant" ? reportCopy : undefined}
    >
      {role !== "system" && (
        <span className="sr-only select-none">{role === "user" ? "You said:" : `${PRODUCT_NAME} said:`}</span>
      )}
      {role === "assistant" && <AssistantParts {...props} />}
      {role === "user" && (
        <>
          <MessageBubble role={role} content={content} modality={modality} attachments={attachments} />
          <div className="-mt-1 flex justify-end empty:hidden">{props.renderUserMessageFooter?.(message)}</div>
        </>
      )}
      {role === "system" && (
        <>
          <SystemSeparator content={content} createdAt={createdAt} />
          <Artifacts {...props} />
        </>
      )}
    </div>
  )
})
