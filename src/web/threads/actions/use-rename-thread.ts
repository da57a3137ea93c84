import { useCallback } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { useThreadActions } from "./use-thread-actions.ts"

interface Renaming {
  readonly threadId: string
  readonly title: string
}

/** Renames a thread and shows the outcome in a toast. Resolves with whether it succeeded. */
export const useRenameThread = () => {
  const { rename } = useThreadActions()
  const { showToast } = useGlobalToast()
  const { run } = useWrite(({ threadId, title }: Renaming) => rename(threadId, title), {
    // Sent together, an earlier title could arrive last.
    key: ({ threadId }) => `thread-title:${threadId}`,
    failureToast: "Rename failed",
    onSuccess: () => showToast({ title: "Thread renamed" }),
  })
  return useCallback(
    async (threadId: string, title: string): Promise<boolean> => (await run({ threadId, title })).ok,
    [run],
  )
}
