import { useCallback } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"

const DRAFT_UNDO_MS = 8000

/** For a draft that is discarded without a question: tells the user, and offers to bring it back. */
export const useDiscardedDraft = (): ((restore: () => void) => void) => {
  const { showToast } = useGlobalToast()
  return useCallback(
    (restore) =>
      showToast({
        variant: "info",
        title: "Draft discarded",
        undo: { altText: "Undo discarding the draft", durationMs: DRAFT_UNDO_MS, onUndo: restore },
      }),
    [showToast],
  )
}
