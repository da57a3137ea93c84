import { ConfirmDialog, type ConfirmDialogProps } from "#design-system/dialogs/confirm-dialog.tsx"

type Props = Pick<ConfirmDialogProps, "open" | "onOpenChange" | "onConfirm" | "onCloseAutoFocus">

export const DiscardDraftDialog = ({ onConfirm, ...props }: Props) => (
  <ConfirmDialog
    {...props}
    onConfirm={() => {
      props.onOpenChange(false)
      onConfirm()
    }}
    showCloseButton={false}
    heading="Discard this draft?"
    body="Your changes haven't been saved and will be lost."
    cancelLabel="Keep editing"
    confirmLabel="Discard"
  />
)
