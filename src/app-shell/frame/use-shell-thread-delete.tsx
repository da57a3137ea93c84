import { RegistryContext } from "@effect/atom-react"
import { useRouter } from "@tanstack/react-router"
import { type ReactNode, use, useCallback, useEffect, useState } from "react"
import { type ToastRequest, useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"
import { logRejection } from "#web/base/log-rejection.ts"
import { type RunningCall, runningCallOf } from "#web/meetings/live/running-call.ts"
import { THREAD_DELETE_UNDO_MS, useUndoableThreadDelete } from "#web/threads/actions/undoable-thread-delete.ts"

const DeleteCallThreadDialog = dialogOnDemand(
  async () => (await import("./delete-call-thread-dialog.tsx")).DeleteCallThreadDialog,
)

/**
 * Deletes a thread with a toast that offers to undo it, and leaves the thread's page if it is open. Whoever opens the
 * thread again before it is deleted keeps it. `question` is asked about the thread of a running call.
 */
export const useShellThreadDelete = () => {
  const { deleteThread: deleteLater, takeBack } = useUndoableThreadDelete()
  const { closeToast, showToast } = useGlobalToast()
  const registry = use(RegistryContext)
  const router = useRouter()
  const [asked, ask] = useState<{ readonly threadId: string; readonly call: RunningCall } | null>(null)

  const deleteNow = useCallback(
    (threadId: string): void => {
      deleteLater(threadId, {
        onFailed: () => showToast({ variant: "error", title: "Delete failed" }),
        offerUndo: (onUndo, onEnd) => {
          const undo = { altText: "Undo deleting the thread", durationMs: THREAD_DELETE_UNDO_MS, onUndo, onEnd }
          const toast: ToastRequest = { title: "Thread deleted", undo }
          showToast(toast)
          return () => closeToast(toast)
        },
      })
      if (router.state.location.pathname.endsWith(`/threads/${threadId}`))
        logRejection(router.navigate({ to: "/home", replace: true }))
    },
    [deleteLater, closeToast, showToast, router],
  )

  useEffect(
    () =>
      // The page that is being left may still replace its own URL.
      router.history.subscribe(({ action, location }) => {
        const threadId = location.pathname.split("/threads/")[1]
        if (threadId && action.type !== "REPLACE" && takeBack(threadId)) showToast({ title: "Thread restored" })
      }),
    [router, showToast, takeBack],
  )

  const deleteThread = useCallback(
    (threadId: string): void => {
      const call = runningCallOf(registry, threadId)
      if (call) ask({ threadId, call })
      else deleteNow(threadId)
    },
    [deleteNow, registry],
  )
  const question: ReactNode = asked && (
    <DeleteCallThreadDialog
      open
      onOpenChange={() => ask(null)}
      call={asked.call}
      onDelete={() => deleteNow(asked.threadId)}
    />
  )
  return { deleteThread, question }
}
