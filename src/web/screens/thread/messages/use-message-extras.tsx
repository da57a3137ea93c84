import { Equal } from "effect"
import { type ReactNode, useCallback, useMemo, useState } from "react"
import type { ArtifactExportProvider } from "#web/api/artifacts/artifact-export.ts"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import {
  connectorToolCalls,
  type GroupTrace,
  groupResumedMessages,
  messageConnectorProviders,
} from "#web/conversation/messages/trace/message-trace.ts"
import { SearchTrace } from "#web/conversation/messages/trace/search-trace.tsx"
import { useArtifactExportActions } from "#web/conversation/thread/use-artifact-export-actions.tsx"
import type { useArtifactExport } from "#web/library/artifacts/use-artifact-export.tsx"
import { MeetingLinkJoinChip } from "#web/meetings/link-chip/meeting-link-join-chip.tsx"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"

const ChatSendAction = optionalOnDemand(
  async () => (await import("#web/connectors/chat/send/chat-send-action.tsx")).ChatSendAction,
)

type Traces = ReadonlyMap<string, GroupTrace | null>

/** The traces that differ from what their message says by itself: null for a message that another one speaks for. */
const resumedTracesOf = (messages: ReadonlyArray<DisplayMessage>): Traces => {
  if (!messages.some(({ resumesMessageId }) => resumesMessageId)) return new Map()
  const resumed = new Set(messages.map(({ resumesMessageId }) => resumesMessageId))
  return new Map([...groupResumedMessages(messages)].filter(([id, trace]) => trace === null || resumed.has(id)))
}

/** Keeps its identity until a trace changes: a new one renders every reply again. */
const useResumedTraces = (messages: ReadonlyArray<DisplayMessage>): Traces => {
  const traces = useMemo(() => resumedTracesOf(messages), [messages])
  const [held, setHeld] = useState(traces)
  if (held === traces || Equal.equals(held, traces)) return held
  setHeld(traces)
  return traces
}

interface MessageExtrasOptions {
  readonly threadId: string
  /** Every stored message, also those that aren't shown. */
  readonly messages: ReadonlyArray<DisplayMessage>
  /** From `useExportCapableConnectors`. */
  readonly exportConnectors: ReadonlyArray<ArtifactExportProvider>
  readonly artifactExport: ReturnType<typeof useArtifactExport>
}

/** What a thread's screen adds to its messages. Each function changes only when what it draws does. */
export const useMessageExtras = (options: MessageExtrasOptions) => {
  const { artifactExport, exportConnectors, messages, threadId } = options
  const traces = useResumedTraces(messages)

  const renderSearchTraceForMessage = useCallback(
    (message: DisplayMessage): ReactNode => {
      const trace = traces.has(message.id) ? traces.get(message.id) : message
      return (
        trace && (
          <SearchTrace toolCalls={connectorToolCalls(trace)} connectorProviders={messageConnectorProviders(trace)} />
        )
      )
    },
    [traces],
  )

  const renderUserMessageFooter = useCallback(
    ({ content, id }: DisplayMessage): ReactNode => (
      <MeetingLinkJoinChip messageId={id} content={content} threadId={threadId} />
    ),
    [threadId],
  )

  return {
    renderSearchTraceForMessage,
    renderUserMessageFooter,
    actionsForMessage: renderChatSendAction,
    renderArtifactActions: useArtifactExportActions(exportConnectors, artifactExport),
  }
}

const renderChatSendAction = ({ content }: DisplayMessage, alwaysVisible: boolean): ReactNode => (
  <ChatSendAction
    provider="slack"
    category="user_initiated"
    title=""
    body={content}
    appUrl={null}
    alwaysVisible={alwaysVisible}
  />
)
