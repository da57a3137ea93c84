import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useThreadActions } from "../actions/use-thread-actions.ts"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"

const MoveThreadDialog = dialogOnDemand(async () => (await import("./move-thread-dialog.tsx")).MoveThreadDialog)

export interface MoveThreadRequest {
  readonly threadId: string
  readonly threadTitle: string
  readonly currentWorkspaceId: string | null
}

/** The move dialog with its write and its toasts. Mount it while a move is requested. */
export const MoveThreadHost = ({
  request,
  onClose,
  onMoved,
}: {
  readonly request: MoveThreadRequest
  readonly onClose: () => void
  readonly onMoved?: (workspaceId: string | null) => void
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
      onMoved={(target) => {
        showToast({ title: target === null ? "Thread removed from workspace" : "Thread moved" })
        onMoved?.(target)
      }}
    />
  )
}
