import type { ReactNode } from "react"
import { Button } from "../controls/button.tsx"
import { FieldNote } from "../fields/field-note.tsx"
import {
  type CloseAutoFocus,
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "./dialog.tsx"

export const deleteConfirmHeading = (name: string): string => `Delete ${name}?`

export interface ConfirmDialogProps {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly heading: ReactNode
  readonly body: ReactNode
  readonly confirmLabel: ReactNode
  /** "Cancel" when absent. */
  readonly cancelLabel?: string | undefined
  /** The dialog stays open until its owner closes it, which may first wait for the action to succeed. */
  readonly onConfirm: () => void
  readonly onCloseAutoFocus?: CloseAutoFocus | undefined
  /** While the action runs, the buttons are disabled and the dialog can't be dismissed. */
  readonly isPending?: boolean | undefined
  /** False disables only the confirm button. True when absent. */
  readonly canConfirm?: boolean | undefined
  /** Why the last attempt failed. */
  readonly error?: string | null | undefined
  /** True when absent. */
  readonly destructive?: boolean | undefined
  /** The close button in the corner. True when absent. */
  readonly showCloseButton?: boolean | undefined
}

/** Asks for confirmation of an action that can't be undone. The cancel button has the initial focus. */
export const ConfirmDialog = ({
  open,
  onOpenChange,
  heading,
  body,
  confirmLabel,
  cancelLabel = "Cancel",
  onConfirm,
  onCloseAutoFocus,
  isPending = false,
  canConfirm = true,
  error,
  destructive = true,
  showCloseButton = true,
}: ConfirmDialogProps) => (
  <Dialog open={open} onOpenChange={(next) => isPending || onOpenChange(next)}>
    <DialogContent
      className="gap-2 sm:max-w-[420px]"
      showCloseButton={showCloseButton && !isPending}
      onCloseAutoFocus={onCloseAutoFocus}
    >
      <DialogHeader className="mb-4">
        <DialogTitle className="font-semibold">{heading}</DialogTitle>
        <DialogDescription className="wrap-anywhere">{body}</DialogDescription>
        {error && <FieldNote isError>{error}</FieldNote>}
      </DialogHeader>
      <DialogFooter>
        <DialogClose>
          <Button variant="ghost" disabled={isPending}>
            {cancelLabel}
          </Button>
        </DialogClose>
        <Button
          type="button"
          variant={destructive ? "destructive" : "default"}
          // Also disabled while the dialog fades out, so that a double click confirms once.
          disabled={isPending || !canConfirm || !open}
          onClick={() => onConfirm()}
        >
          {confirmLabel}
        </Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)
