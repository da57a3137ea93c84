import { useState } from "react"
import { useDraftLeaveGuard } from "../page/use-draft-leave-guard.ts"
import { DiscardDraftDialog } from "./discard-draft-dialog.tsx"
import type { OpenState } from "./skill-dialog.tsx"

/**
 * Asks before a dialog drops what the user has written in it. Escape and a click outside are easily accidents, and a
 * starting call leads to another page unasked.
 */
export const useDialogDraft = ({ open, onOpenChange }: OpenState, pending: boolean) => {
  const [isWritten, setWritten] = useState(false)
  const [isAsking, setAsking] = useState(false)
  const isHeld = open && isWritten && !pending
  const guard = useDraftLeaveGuard(isHeld)

  const ask = (event: Event) => {
    if (!isHeld) return
    event.preventDefault()
    setAsking(true)
  }

  return {
    /** For the form, which starts without a draft each time it mounts. */
    onDraftChange: setWritten,
    contentProps: { onEscapeKeyDown: ask, onPointerDownOutside: ask },
    question: (
      <DiscardDraftDialog
        open={isAsking || guard.blocked}
        saving={false}
        onKeepEditing={() => {
          setAsking(false)
          guard.stay()
        }}
        onDiscard={() => {
          setAsking(false)
          guard.leave()
          onOpenChange(false)
        }}
      />
    ),
  }
}
