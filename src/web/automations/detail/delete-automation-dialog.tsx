/*
 * Asks for confirmation before an automation is deleted, while the caller holds the open state and
 * does the deleting.
 */
import { ConfirmDialog, deleteConfirmHeading } from "#design-system/dialogs/confirm-dialog.tsx"

interface Props {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly name: string
  readonly onConfirm: () => void
}

export const DeleteAutomationDialog = ({ open, onOpenChange, name, onConfirm }: Props) => (
  <ConfirmDialog
    open={open}
    onOpenChange={onOpenChange}
    heading={deleteConfirmHeading(name)}
    body="This deletes the automation and its runs. What it already posted in your threads stays."
    confirmLabel="Delete"
    onConfirm={() => {
      // Closing comes first, so the dialog is already told to close when the caller starts the
      // deletion.
      onOpenChange(false)
      onConfirm()
    }}
  />
)
