import { ConfirmDialog } from "#design-system/dialogs/confirm-dialog.tsx"

interface Props {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly notice: string
  readonly onConfirm: () => void
}

export const SeriesChangeDialog = ({ notice, ...props }: Props) => (
  <ConfirmDialog
    {...props}
    heading="Change the whole series?"
    body={notice}
    confirmLabel="Save for the series"
    destructive={false}
  />
)
