import { useCallback } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useThreadActions } from "./use-thread-actions.ts"

/** Renames a thread and shows the outcome in a toast. Resolves with whether it succeeded. */
export const useRenameThread = () => {
  const { rename } = useThreadActions()
  const { showToast } = useGlobalToast()
  return useCallback(
    async (threadId: string, title: string): Promise<boolean> => {
      try {
        await rename(threadId, title)
        showToast({ title: "Thread renamed" })
        return true
      } catch {
        showToast({ variant: "error", title: "Rename failed" })
        return false
      }
    },
    [rename, showToast],
  )
}
