import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useThreadActions } from "#web/threads/actions/use-thread-actions.ts"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"

const MoveThreadDialog = dialogOnDemand(
  async () => (await import("#web/threads/workspaces/move-thread-dialog.tsx")).MoveThreadDialog,
)

export interface MoveThreadRequest {
  readonly threadId: string
  readonly threadTitle: string
  readonly currentWorkspaceId: string | null
}

export const MoveThreadHost = ({
  request,
  onClose,
}: {
  readonly request: MoveThreadRequest
  readonly onClose: () => void
}) => {
  const { move } = useThreadActions()
  const { showToast } = useGlobalToast()
  const moveTo = (workspaceId: string | null) =>
    move(request.threadId, workspaceId).catch((error: unknown) => {
      showToast({ variant: "error", title: "Move failed" })
      throw error
    })
  return (
    <MoveThreadDialog
      open
      onOpenChange={onClose}
      threadName={request.threadTitle}
      currentWorkspaceId={request.currentWorkspaceId}
      onMove={moveTo}
      onMoved={(target) => showToast({ title: target === null ? "Thread removed from workspace" : "Thread moved" })}
    />
  )
}
