import { useRouter } from "@tanstack/react-router"
import { useCallback, useEffect, useState } from "react"
import { ToastAction } from "#design-system/toasts/toast.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { THREAD_DELETE_UNDO_MS, useUndoableThreadDelete } from "#web/threads/actions/undoable-thread-delete.ts"

/** A toast waits while it is pointed at or the window is in the background. The deletion doesn't, so its offer ends. */
const UndoAction = ({ undo }: { readonly undo: () => void }) => {
  const [isOver, setOver] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setOver(true), THREAD_DELETE_UNDO_MS)
    return () => clearTimeout(timer)
  }, [])
  return (
    <ToastAction altText="Undo deleting the thread" disabled={isOver} onClick={undo}>
      Undo
    </ToastAction>
  )
}

/** Deleting as the user meets it, wherever it is asked for: a toast that offers to undo, and no page left on the thread. */
export const useShellThreadDelete = () => {
  const { deleteThread: deleteLater } = useUndoableThreadDelete()
  const { showToast } = useGlobalToast()
  const router = useRouter()

  return useCallback(
    (threadId: string): void => {
      const { undo } = deleteLater(threadId, {
        onFailed: () => showToast({ variant: "error", title: "Delete failed" }),
      })
      showToast({ title: "Thread deleted", duration: THREAD_DELETE_UNDO_MS, action: <UndoAction undo={undo} /> })
      if (router.state.location.pathname.endsWith(`/threads/${threadId}`))
        logRejection(router.navigate({ to: "/home" }))
    },
    [deleteLater, showToast, router],
  )
}
