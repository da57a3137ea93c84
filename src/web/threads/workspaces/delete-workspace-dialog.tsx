import { ConfirmDialog, type ConfirmDialogProps } from "#design-system/dialogs/confirm-dialog.tsx"

export const DeleteWorkspaceDialog = (props: Omit<ConfirmDialogProps, "heading" | "body" | "confirmLabel">) => (
  <ConfirmDialog
    heading="Delete workspace?"
    body="This workspace will be permanently deleted. Its threads will become standalone and remain accessible."
    confirmLabel="Delete workspace"
    {...props}
  />
)
