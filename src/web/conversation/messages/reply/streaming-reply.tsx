import { MarkdownText } from "#design-system/markdown/markdown-text.tsx"
import { cn } from "#design-system/styles/cn.ts"
import type { SuggestionChipAction } from "#web/api/actions/action-records.ts"
import type { ArtifactListItem } from "#web/api/artifacts/artifact.ts"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import { toolProvider } from "#web/connectors/vocabulary/tool-provider.ts"
import type { MessageCardsProps } from "../../cards/message-cards.tsx"
import { SuggestionChips } from "../../cards/suggestion-chips.tsx"
import { type AgentStatus, type Observed, traceOfTurn, useStreamedContent } from "../../engine/agent-display.ts"
import { MESSAGE_STACK, REPLY_WIDTH } from "../message-classes.ts"
import type { ArtifactHandlers } from "../references/artifact-card.tsx"
import { MessageCardsOnDemand } from "../section-on-demand.tsx"
import { connectorToolCalls, messageConnectorProviders } from "../trace/message-trace.ts"
import { SearchTrace } from "../trace/search-trace.tsx"
import { ProcessingStatus } from "./processing-status.tsx"
import { ReplyErrorBanner } from "./reply-error-banner.tsx"
import { useProcessingStatus } from "./use-processing-status.ts"

const ProducedArtifacts = optionalOnDemand(
  async () => (await import("../references/produced-artifacts.tsx")).ProducedArtifacts,
)

/** The only component that renders for each token. Not a live region: the reply is read out once it is finished. */
export const StreamingText = ({ content }: { readonly content: Observed<string> }) => (
  <div className={REPLY_WIDTH}>
    <MarkdownText text={useStreamedContent(content)} streaming />
  </div>
)

type CardProps = Pick<
  MessageCardsProps,
  | "isActionInProgress"
  | "isDrillDownInProgress"
  | "onActionCardCta"
  | "onActionCardDismiss"
  | "onLinkAction"
  | "onPromptCardDrillDown"
  | "promptCardsEnabled"
>

export interface StreamingReplyProps extends ArtifactHandlers, CardProps {
  /** From `useThreadConversation`. */
  readonly agent: AgentStatus & { readonly streamedContent: Observed<string> }
  readonly threadId: string
  readonly artifactMap: ReadonlyMap<string, ArtifactListItem>
  /** An approval or a question waits for the user. */
  readonly isWaitingOnUser?: boolean | undefined
  readonly onChipSelect?: ((label: string, purpose: SuggestionChipAction["purpose"]) => void) | undefined
  readonly onRetry?: (() => void) | undefined
}

/** The turn in progress, or its failure, under the message list. It takes no room while there is neither. */
export const StreamingReply = (props: StreamingReplyProps) => {
  const {
    agent,
    artifactMap,
    isWaitingOnUser = false,
    onArtifactClick,
    onChipSelect,
    onRetry,
    renderArtifactActions,
    threadId,
    ...cardProps
  } = props
  const { artifacts, error, isGenerating, isSlow, isStreaming, retryable, turnWorkItems, workItems } = agent

  const status = useProcessingStatus(turnWorkItems, isGenerating, threadId, isSlow, isWaitingOnUser)
  const showsStatus = status === "waiting" || (isGenerating && (!isStreaming || workItems.length > 0))
  const trace = traceOfTurn(agent)
  const showsTrace = isGenerating && workItems.every(({ name }) => toolProvider(name) === null)
  const actions = isGenerating ? agent.streamActions : null
  const chips = actions?.findLast((action) => action.type === "suggestion_chips")

  return (
    <div className={cn("relative", (isGenerating || isStreaming || showsStatus || error) && MESSAGE_STACK)}>
      {showsTrace && (
        <SearchTrace toolCalls={connectorToolCalls(trace)} connectorProviders={messageConnectorProviders(trace)} />
      )}
      {isStreaming && <StreamingText content={agent.streamedContent} />}
      <ProcessingStatus status={showsStatus ? status : undefined} />
      {actions && <MessageCardsOnDemand {...cardProps} actions={actions} keyPrefix="stream-action" isGenerating />}
      {(isStreaming || isGenerating) && artifacts.length > 0 && (
        <ProducedArtifacts
          artifacts={artifacts}
          artifactMap={artifactMap}
          threadId={threadId}
          onArtifactClick={onArtifactClick}
          renderArtifactActions={renderArtifactActions}
        />
      )}
      {chips && (
        <SuggestionChips
          chips={chips.chips}
          assistId={chips.assistId}
          onSelect={(label) => onChipSelect?.(label, chips.purpose)}
          disabled
        />
      )}
      {error && <ReplyErrorBanner message={error} errorOptions={{ retryable }} onRetry={onRetry} />}
    </div>
  )
}
