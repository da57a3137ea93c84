import { memo, type ReactNode, useRef, useState } from "react"
import { hasDisplayContent } from "#design-system/content/has-display-content.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"
import { dialogOnDemand, optionalOnDemand } from "#web/base/code-on-demand.tsx"
import { SourcesToggle } from "#web/base/layout/sources-toggle.tsx"
import { ThreadActionsMenu } from "#web/threads/actions/thread-actions-menu.tsx"
import type { CallEntryProps } from "./legacy-call-action.tsx"
import type { MeetingBarProps } from "./meeting-bar.tsx"

const RenameDialog = dialogOnDemand(async () => (await import("#design-system/dialogs/rename-dialog.tsx")).RenameDialog)

// The facts that these draw arrive after the thread, and so may their code.
const MeetingBar = optionalOnDemand(async () => (await import("./meeting-bar.tsx")).MeetingBar)
const LegacyCallAction = optionalOnDemand(async () => (await import("./legacy-call-action.tsx")).LegacyCallAction)
const StartCallAction = optionalOnDemand(async () => (await import("./legacy-call-action.tsx")).StartCallAction)

interface ThreadActionsProps {
  readonly threadId: string
  readonly onRenameThread: (title: string) => void
  /** `restoreFocus` is for the end of the dialog that this opens. */
  readonly onMoveThread: (restoreFocus: () => void) => void
  readonly onDeleteThread: () => void
}

const ThreadActions = ({ title, ...thread }: ThreadActionsProps & { readonly title: string }) => {
  const menuButton = useRef<HTMLButtonElement>(null)
  const [isRenaming, setRenaming] = useState(false)
  const focusMenuButton = () => menuButton.current?.focus()
  return (
    <>
      <ThreadActionsMenu
        threadId={thread.threadId}
        align="start"
        trigger={
          <Button ref={menuButton} variant="ghost" size="icon" className="text-muted-foreground">
            <Icon icon="ph:dots-three" />
          </Button>
        }
        onRename={() => setRenaming(true)}
        onMove={() => thread.onMoveThread(focusMenuButton)}
        onDelete={() => thread.onDeleteThread()}
      />
      <RenameDialog
        open={isRenaming}
        onOpenChange={setRenaming}
        entityLabel="Thread"
        currentName={title}
        onConfirm={thread.onRenameThread}
        onCloseAutoFocus={(event) => {
          event.preventDefault()
          focusMenuButton()
        }}
      />
    </>
  )
}

export type CallAction =
  | { readonly kind: "legacy"; readonly canvasOpen: boolean }
  | { readonly kind: "start" }
  | { readonly kind: "none" }

interface HeaderActionsProps extends CallEntryProps {
  /** Undefined for a thread that is no meeting's. */
  readonly meetingBar?: MeetingBarProps | undefined
  /** False until the user has finished onboarding. */
  readonly showFeedback: boolean
  readonly sourcesOpen: boolean
  readonly onToggleSources: () => void
  readonly callAction: CallAction
}

const SOURCES_TOOLTIP_DELAY_MS = 300

export const ThreadHeaderActions = (props: HeaderActionsProps) => {
  const { callAction, meetingBar, onToggleSources, showFeedback, sourcesOpen, ...callEntry } = props
  return (
    <div className="ml-auto flex min-w-0 items-center gap-3">
      {meetingBar && <MeetingBar {...meetingBar} />}
      {showFeedback && (
        <>
          <Tooltip delayDuration={SOURCES_TOOLTIP_DELAY_MS}>
            <TooltipTrigger asChild>
              <SourcesToggle open={sourcesOpen} onClick={() => onToggleSources()} />
            </TooltipTrigger>
            <TooltipContent side="bottom">Sources</TooltipContent>
          </Tooltip>
          {callAction.kind === "legacy" && <LegacyCallAction {...callEntry} canvasOpen={callAction.canvasOpen} />}
          {callAction.kind === "start" && <StartCallAction {...callEntry} />}
        </>
      )}
    </div>
  )
}

export interface ThreadHeaderProps extends HeaderActionsProps, ThreadActionsProps {
  readonly breadcrumb?: ReactNode
  /** An empty title shows nothing, but the thread can still be renamed. */
  readonly threadTitle?: string | null | undefined
}

/** Key it by the thread. */
export const ThreadHeader = memo(function ThreadHeader(props: ThreadHeaderProps) {
  const { breadcrumb, onDeleteThread, onMoveThread, onRenameThread, threadTitle, ...actions } = props
  const { meetingBar, showFeedback, threadId } = actions
  const hasBreadcrumb = hasDisplayContent(breadcrumb)
  if (!hasBreadcrumb && !threadTitle && !meetingBar) return null
  return (
    <header className="@container/header shrink-0 border-b border-border-subtle">
      <div className="flex min-h-14 items-center gap-3 px-5 md:px-6">
        <div className="flex min-w-0 items-center gap-1">
          {hasBreadcrumb ? breadcrumb : <h1 className="truncate type-button leading-5">{threadTitle}</h1>}
          {typeof threadTitle === "string" && (
            <ThreadActions title={threadTitle} {...{ threadId, onDeleteThread, onMoveThread, onRenameThread }} />
          )}
        </div>
        {(showFeedback || meetingBar) && <ThreadHeaderActions {...actions} />}
      </div>
    </header>
  )
})
