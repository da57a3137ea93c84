import type { ReactNode } from "react"
import { Button } from "../controls/button.tsx"
import {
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
  /** The dialog stays open until its owner closes it, who may want to see the deed succeed first. */
  readonly onConfirm: () => void
  readonly onCloseAutoFocus?: ((event: Event) => void) | undefined
}

/** Asks before something that can't be undone. The focus starts on the harmless answer. */
export const ConfirmDialog = ({
  open,
  onOpenChange,
  heading,
  body,
  confirmLabel,
  onConfirm,
  onCloseAutoFocus,
}: ConfirmDialogProps) => (
  <Dialog open={open} onOpenChange={onOpenChange}>
    <DialogContent className="gap-2 sm:max-w-[420px]" onCloseAutoFocus={onCloseAutoFocus}>
      <DialogHeader className="mb-4">
        <DialogTitle className="font-semibold">{heading}</DialogTitle>
        <DialogDescription>{body}</DialogDescription>
      </DialogHeader>
      <DialogFooter>
        <DialogClose>
          <Button variant="ghost">Cancel</Button>
        </DialogClose>
        <Button type="button" variant="destructive" onClick={() => onConfirm()}>
          {confirmLabel}
        </Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)
