import { useNavigate } from "@tanstack/react-router"
import { type ReactNode, useState } from "react"
import { logRejection } from "#web/base/log-rejection.ts"
import { useStableHandlers } from "#web/base/use-stable-handlers.ts"
import { useDeleteThread } from "#web/threads/actions/delete-thread-provider.tsx"
import { useRenameThread } from "#web/threads/actions/use-rename-thread.ts"
import { threadLocation } from "#web/threads/thread-location.ts"
import { MoveThreadHost } from "#web/threads/workspaces/move-thread-host.tsx"

interface Options {
  readonly threadId: string
  readonly title: string | null
  readonly workspaceId: string | null
}

/** What the header's menu does with the thread. The dialog stands wherever the screen places it. */
export const useThreadMenu = ({ threadId, title, workspaceId }: Options) => {
  const rename = useRenameThread()
  const deleteThread = useDeleteThread()
  const navigate = useNavigate()
  const [move, setMove] = useState<{ readonly threadId: string; readonly restoreFocus: () => void } | null>(null)

  const handlers = useStableHandlers({
    onRenameThread: (name: string): void => void rename(threadId, name),
    onDeleteThread: (): void => deleteThread(threadId),
    onMoveThread: (restoreFocus: () => void): void => setMove({ threadId, restoreFocus }),
  })

  const moveDialog: ReactNode = move?.threadId === threadId && (
    <MoveThreadHost
      request={{ threadId, threadTitle: title || "Thread", currentWorkspaceId: workspaceId }}
      onClose={() => {
        setMove(null)
        move.restoreFocus()
      }}
      onMoved={(target) => logRejection(navigate(threadLocation(threadId, target)))}
    />
  )
  return { handlers, moveDialog }
}
