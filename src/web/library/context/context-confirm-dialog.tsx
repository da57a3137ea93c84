import { type RefObject, useRef } from "react"
import { ConfirmDialog } from "#design-system/dialogs/confirm-dialog.tsx"
import type { ConfirmCopy } from "./context-confirm-copy.ts"

interface ContextConfirmDialogProps {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly copy: ConfirmCopy
  readonly destructive?: boolean | undefined
  readonly onConfirm: () => void
  /** Takes the focus after a confirmation, which removes the button that opened the dialog. */
  readonly listRef: RefObject<HTMLElement | null>
}

export const ContextConfirmDialog = (props: ContextConfirmDialogProps) => {
  const { copy, destructive = false, listRef, onConfirm, onOpenChange, open } = props
  const wasConfirmed = useRef(false)
  return (
    <ConfirmDialog
      open={open}
      onOpenChange={onOpenChange}
      heading={copy.title}
      body={copy.body}
      confirmLabel={copy.confirmLabel}
      destructive={destructive}
      onConfirm={() => {
        wasConfirmed.current = true
        onConfirm()
        onOpenChange(false)
      }}
      onCloseAutoFocus={(event) => {
        if (!wasConfirmed.current) return
        wasConfirmed.current = false
        event.preventDefault()
        listRef.current?.focus()
      }}
    />
  )
}
