/*
 * Asks whether to throw away unsaved changes, and holds back the confirmation while a save is
 * running.
 */
import { ConfirmDialog, type ConfirmDialogProps } from "#design-system/dialogs/confirm-dialog.tsx"

interface Props extends Pick<ConfirmDialogProps, "open" | "onOpenChange" | "onConfirm" | "onCloseAutoFocus"> {
  /**
   * While true, "Discard" can't be chosen and the text says that the changes are being saved.
   * Defaults to false.
   */
  readonly isSaving?: boolean
}

export const DiscardDraftDialog = ({ isSaving = false, onConfirm, ...props }: Props) => (
  <ConfirmDialog
    {...props}
    onConfirm={() => {
      onConfirm() // First, because closing the dialog means to keep editing.
      props.onOpenChange(false)
    }}
    canConfirm={!isSaving}
    showCloseButton={false}
    heading="Discard this draft?"
    body={isSaving ? "Saving your changes…" : "Your changes haven't been saved and will be lost."}
    cancelLabel="Keep editing"
    confirmLabel="Discard"
  />
)
