import { Button } from "#design-system/controls/button.tsx"
import {
  Dialog,
  DialogClose,
  DialogContent,
  type DialogContentProps,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from "#design-system/dialogs/dialog.tsx"
import { cn } from "#design-system/styles/cn.ts"

export interface OpenState {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
}

interface Props extends OpenState, DialogContentProps {
  readonly title: string
  readonly description: string
}

/**
 * The frame of the skills dialogs that `ConfirmDialog` doesn't fit.
 * Its children mount anew at each opening, so a form inside starts empty.
 */
export const SkillDialog = ({ open, onOpenChange, title, description, className, children, ...props }: Props) => (
  <Dialog open={open} onOpenChange={onOpenChange}>
    <DialogContent showCloseButton={false} className={cn("gap-6 sm:max-w-105", className)} {...props}>
      <DialogHeader className="pr-0">
        <DialogTitle className="font-semibold">{title}</DialogTitle>
        <DialogDescription className="wrap-anywhere">{description}</DialogDescription>
      </DialogHeader>
      {children}
    </DialogContent>
  </Dialog>
)

export const CancelButton = ({ disabled = false }: { readonly disabled?: boolean }) => (
  <DialogClose>
    <Button variant="ghost" disabled={disabled}>
      Cancel
    </Button>
  </DialogClose>
)
