import { ConfirmDialog, type ConfirmDialogProps } from "#design-system/dialogs/confirm-dialog.tsx"

type Props = Pick<ConfirmDialogProps, "open" | "onOpenChange" | "onConfirm" | "onCloseAutoFocus">

export const DiscardDraftDialog = (props: Props) => (
  <ConfirmDialog
    {...props}
    showCloseButton={false}
    heading="Discard this draft?"
    body="Your changes haven't been saved and will be lost."
    cancelLabel="Keep editing"
    confirmLabel="Discard"
  />
)
