import { Fragment, useState } from "react"
import { cn } from "#design-system/styles/cn.ts"
import type {
  ActionCardAction,
  ConnectorSuggestionAction,
  LinkAction,
  LiveCallSuggestionAction,
  MeetingCompanionCardAction,
} from "#web/api/actions/action-records.ts"
import type { ApprovalDecision } from "#web/api/actions/approval.ts"
import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import type { PromptCardMeta } from "#web/companion/actions/use-on-call-actions.ts"
import type { Thumb } from "#web/companion/guidance/feedback-thumbs.tsx"
import { ActionCard } from "./action/action-card.tsx"
import { ApprovalRequestCard } from "./approval/approval-request-card.tsx"
import type { ApprovalOutcome } from "./approval/approval-rules.ts"
import { AutomationOfferView, RunRetryView } from "./automation/automation-card-views.tsx"
import { cardOnDemand } from "./card-on-demand.tsx"
import { ListCardSkeleton } from "./connector/list-card-skeleton.tsx"
import { ContextCard } from "./context-card.tsx"
import { useCopyMessage } from "./feedback/use-copy-message.ts"
import { InCallPromptCard } from "./in-call/in-call-prompt-card.tsx"
import { LiveCallSuggestionCard } from "./in-call/live-call-suggestion-card.tsx"

const ConnectorSuggestionCard = cardOnDemand(
  async () => (await import("./connector/connector-suggestion-card.tsx")).ConnectorSuggestionCard,
  ({ action }) => action.status !== "dismissed" && <ListCardSkeleton rowCount={action.rows.length} />,
)
const AutomationOfferCard = cardOnDemand(
  async () => (await import("./automation/automation-offer-card.tsx")).AutomationOfferCard,
  AutomationOfferView,
)
const RunRetryCard = cardOnDemand(
  async () => (await import("./automation/run-retry-card.tsx")).RunRetryCard,
  RunRetryView,
)

export interface MessageCardsProps {
  readonly actions: ReadonlyArray<ConversationalAction>
  readonly keyPrefix: string
  /** Absent under a reply that is still streaming, whose cards therefore can't write. */
  readonly messageId?: string | undefined
  readonly threadId?: string | undefined
  /** The message's own text and time, for the cards that stand in place of its bubble. */
  readonly promptCardContent?: string | undefined
  readonly promptCardTimestamp?: Date | string | undefined
  readonly className?: string | undefined

  /** The conversation is busy, with a turn or with an in-call action. */
  readonly isGenerating?: boolean | undefined
  /** The assistant's turn itself is running; `isGenerating` when absent. */
  readonly isTurnGenerating?: boolean | undefined
  readonly isActionInProgress?: boolean | undefined
  readonly isDrillDownInProgress?: boolean | undefined

  readonly onActionCardCta?: ((ctaAction: string) => void) | undefined
  readonly onActionCardDismiss?: ((item: ActionCardAction) => void) | undefined
  readonly onLinkAction?: ((link: LinkAction) => void) | undefined
  readonly onConnectorSuggestionDismiss?: ((item: ConnectorSuggestionAction) => void) | undefined
  readonly onApprovalDecision?: ((decision: ApprovalDecision) => Promise<unknown>) | undefined
  readonly approvalOutcome?: ApprovalOutcome | undefined

  /** False leaves out the cards of a call: answers to quick actions, and live suggestions. */
  readonly promptCardsEnabled?: boolean | undefined
  readonly isPromptCardStreaming?: boolean | undefined
  readonly onCancelPromptCardStream?: (() => void) | undefined
  readonly onPromptCardDrillDown?: ((item: MeetingCompanionCardAction) => void) | undefined
  /** By card id. */
  readonly promptCardMetaMap?: ReadonlyMap<string, PromptCardMeta> | undefined
  /** By suggestion id. */
  readonly liveCallSuggestionFeedback?: ReadonlyMap<string, Thumb> | undefined
  readonly onLiveCallSuggestionFeedback?:
    | ((item: LiveCallSuggestionAction, value: Thumb | undefined) => void)
    | undefined
  readonly onLiveCallSuggestionTellMeMore?: ((item: LiveCallSuggestionAction, text: string) => void) | undefined
}

const isBusy = (host: MessageCardsProps) => host.isActionInProgress || host.isDrillDownInProgress || host.isGenerating

const LiveSuggestion = ({
  item,
  host,
}: {
  readonly item: LiveCallSuggestionAction
  readonly host: MessageCardsProps
}) => {
  const { onLiveCallSuggestionFeedback: onVote, onLiveCallSuggestionTellMeMore: onMore, promptCardContent = "" } = host
  const { copyToClipboard, isCopied } = useCopyMessage(promptCardContent, host.messageId, host.threadId)
  const value = host.liveCallSuggestionFeedback?.get(item.suggestionId)
  return (
    <LiveCallSuggestionCard
      action={item}
      content={promptCardContent}
      timestamp={host.promptCardTimestamp}
      copy={{ isCopied, onCopy: copyToClipboard }}
      feedback={onVote && { value, onChange: (thumb) => onVote(item, thumb) }}
      onTellMeMore={onMore && (() => onMore(item, promptCardContent))}
      tellMeMoreDisabled={isBusy(host)}
    />
  )
}

interface ConnectorSuggestionProps {
  readonly item: ConnectorSuggestionAction
  readonly onDismiss: MessageCardsProps["onConnectorSuggestionDismiss"]
}

/** A card that was closed earlier loads no code. One that is closed now stays mounted, for a popup that is still open. */
const ConnectorSuggestion = ({ item, onDismiss }: ConnectorSuggestionProps) => {
  const [wasOpen] = useState(item.status !== "dismissed")
  if (!wasOpen && item.status === "dismissed") return null
  return <ConnectorSuggestionCard action={item} onDismiss={onDismiss && (() => onDismiss(item))} />
}

const cardOf = (item: ConversationalAction, host: MessageCardsProps) => {
  const { actions, messageId, onActionCardDismiss, promptCardContent = "", promptCardsEnabled = true, threadId } = host
  switch (item.type) {
    case "action_card": {
      const isFirst = actions.find(({ type }) => type === "action_card") === item
      return (
        <ActionCard
          action={item}
          onAction={host.onActionCardCta}
          onDismiss={onActionCardDismiss && (() => onActionCardDismiss(item))}
          disabled={host.isActionInProgress}
          loading={host.isActionInProgress}
          links={isFirst ? actions.filter((other) => other.type === "link_action") : undefined}
          onLinkAction={host.onLinkAction}
        />
      )
    }
    case "context_card":
      return <ContextCard action={item} />
    case "connector_suggestion":
      return <ConnectorSuggestion item={item} onDismiss={host.onConnectorSuggestionDismiss} />
    case "entity_card":
      return <AutomationOfferCard action={item} threadId={threadId} messageId={messageId} />
    case "run_retry_card":
      return <RunRetryCard action={item} body={promptCardContent} threadId={threadId} messageId={messageId} />
    case "approval_request":
      return (
        <ApprovalRequestCard
          action={item}
          messageId={messageId}
          onDecide={host.onApprovalDecision}
          outcome={host.approvalOutcome}
          waitingForTurn={host.isTurnGenerating ?? host.isGenerating}
        />
      )
    case "meeting_companion_card":
      return (
        promptCardsEnabled && (
          <InCallPromptCard
            action={item}
            content={promptCardContent}
            timestamp={host.promptCardTimestamp}
            onDrillDown={host.onPromptCardDrillDown}
            disabled={isBusy(host)}
            isStreaming={host.isPromptCardStreaming}
            onCancel={host.onCancelPromptCardStream}
            promptCardMeta={host.promptCardMetaMap?.get(item.cardId)}
            messageId={messageId}
            threadId={threadId}
          />
        )
      )
    case "live_call_suggestion":
      return promptCardsEnabled && <LiveSuggestion item={item} host={host} />
    // Links go under the first action card, chips under the newest reply and questions above the composer.
    default:
      return null
  }
}

/** The cards of one assistant message. Takes no room when none of them draws anything. */
export const MessageCards = (props: MessageCardsProps) => (
  <div className={cn("flex flex-col gap-3 empty:hidden", props.className)}>
    {props.actions.map((item, index) => (
      // oxlint-disable-next-line react/no-array-index-key -- an action has no id, and keeps its place in its message
      <Fragment key={`${props.keyPrefix}-${index}`}>{cardOf(item, props)}</Fragment>
    ))}
  </div>
)
