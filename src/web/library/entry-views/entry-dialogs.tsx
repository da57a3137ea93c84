/*
 * Words the shared rename and confirm dialogs for library entries. The caller owns the open state
 * and carries out the write, and both dialogs leave the focus to `focusRowOfMenu` when they close.
 */
import { ConfirmDialog, deleteConfirmHeading } from "#design-system/dialogs/confirm-dialog.tsx"
import { RenameDialog } from "#design-system/dialogs/rename-dialog.tsx"
import { focusRowOfMenu } from "../artifacts/artifact-dialogs.tsx"

interface EntryDialogProps {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly name: string
}

export const RenameEntryDialog = ({
  name,
  onRename,
  ...dialog
}: EntryDialogProps & { readonly onRename: (name: string) => void }) => (
  <RenameDialog
    {...dialog}
    entityLabel="artifact"
    currentName={name}
    confirmLabel="Rename"
    placeholder="Artifact name"
    hideFieldLabel
    showCancel={false}
    requiredMessage="Required"
    onConfirm={onRename}
    onCloseAutoFocus={focusRowOfMenu}
  />
)

export const DeleteEntryDialog = ({
  name,
  onDelete,
  ...dialog
}: EntryDialogProps & { readonly onDelete: () => void }) => (
  <ConfirmDialog
    {...dialog}
    heading={deleteConfirmHeading(name)}
    body="This deletes the artifact for you and anyone it's shared with. This can't be undone."
    confirmLabel="Delete"
    onConfirm={() => {
      // Closes first, so that the dialog doesn't stay open during the deletion and is already
      // closing if `onDelete` takes away the view around it.
      dialog.onOpenChange(false)
      onDelete()
    }}
    onCloseAutoFocus={focusRowOfMenu}
  />
)
