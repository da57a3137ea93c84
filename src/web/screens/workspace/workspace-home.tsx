import { useRef } from "react"
import { useIsMobileLayout } from "#web/base/layout/use-is-mobile-layout.ts"
import { readyAttachments } from "#web/conversation/composer/attachments/composer-attachment.ts"
import { DropOverlayOnDemand } from "#web/conversation/composer/attachments/drop-overlay-on-demand.ts"
import { FinePrint } from "#web/conversation/composer/fine-print.tsx"
import { MessageComposer } from "#web/conversation/composer/message-composer.tsx"
import { startComposerProps, useStartThread } from "#web/conversation/new-thread/use-start-thread.ts"
import { CatchUpCards } from "./catch-up-cards.tsx"
import { WorkspaceThreads } from "./workspace-threads.tsx"

interface Props {
  readonly workspaceId: string
  readonly workspaceName: string
}

/** Starts threads in a workspace, and leads back to those that it has. */
export const WorkspaceHome = ({ workspaceId, workspaceName }: Props) => {
  const start = useStartThread(workspaceId)
  const { attachments, handleSend, isCreating, isDragging } = start
  const composer = useRef<HTMLDivElement>(null)
  const isMobile = useIsMobileLayout()

  const cards = (
    <CatchUpCards
      key="cards"
      workspaceName={workspaceName}
      disabled={isCreating || attachments.some(({ status }) => status === "uploading")}
      onSelect={(prompt) => void handleSend(prompt, readyAttachments(attachments))}
    />
  )
  const input = (
    <div key="composer" ref={composer} tabIndex={-1} className="outline-hidden">
      <MessageComposer {...startComposerProps(start)} />
    </div>
  )
  return (
    <div data-page-column className="@container mx-auto flex min-h-full max-w-document flex-col gap-8">
      <DropOverlayOnDemand isDragging={isDragging} />
      <h1 className="type-greeting text-balance">Pick up where you left off</h1>
      {/* Keyed, so that a draft survives the change of order. */}
      {isMobile ? [input, cards] : [cards, input]}
      <WorkspaceThreads workspaceId={workspaceId} focusFallback={composer} />
      <FinePrint className="mt-auto" />
    </div>
  )
}
