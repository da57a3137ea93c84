import { useRouter } from "@tanstack/react-router"
import { useCallback } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { THREAD_DELETE_UNDO_MS, useUndoableThreadDelete } from "#web/threads/actions/undoable-thread-delete.ts"

/** Deletes a thread with a toast that offers to undo it, and leaves the thread's page if it is open. */
export const useShellThreadDelete = () => {
  const { deleteThread: deleteLater } = useUndoableThreadDelete()
  const { showToast } = useGlobalToast()
  const router = useRouter()

  return useCallback(
    (threadId: string): void => {
      deleteLater(threadId, {
        onFailed: () => showToast({ variant: "error", title: "Delete failed" }),
        offerUndo: (onUndo, onEnd) =>
          showToast({
            title: "Thread deleted",
            undo: { altText: "Undo deleting the thread", durationMs: THREAD_DELETE_UNDO_MS, onUndo, onEnd },
          }),
      })
      if (router.state.location.pathname.endsWith(`/threads/${threadId}`))
        logRejection(router.navigate({ to: "/home" }))
    },
    [deleteLater, showToast, router],
  )
}
