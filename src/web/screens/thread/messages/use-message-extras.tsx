import { type ReactNode, useCallback } from "react"
import type { ArtifactExportProvider } from "#web/api/artifacts/artifact-export.ts"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import { useArtifactExportActions } from "#web/conversation/thread/use-artifact-export-actions.tsx"
import type { useArtifactExport } from "#web/library/artifacts/use-artifact-export.tsx"
import { MeetingLinkJoinChip } from "#web/meetings/link-chip/meeting-link-join-chip.tsx"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"

const ChatSendAction = optionalOnDemand(
  async () => (await import("#web/connectors/chat/send/chat-send-action.tsx")).ChatSendAction,
)

interface MessageExtrasOptions {
  readonly threadId: string
  /** From `useExportCapableConnectors`. */
  readonly exportConnectors: ReadonlyArray<ArtifactExportProvider>
  readonly artifactExport: ReturnType<typeof useArtifactExport>
}

/** What a thread's screen adds to its messages. Each function changes only when what it draws does. */
export const useMessageExtras = (options: MessageExtrasOptions) => {
  const { artifactExport, exportConnectors, threadId } = options
  const renderUserMessageFooter = useCallback(
    ({ content, id }: DisplayMessage): ReactNode => (
      <MeetingLinkJoinChip messageId={id} content={content} threadId={threadId} />
    ),
    [threadId],
  )

  return {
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
