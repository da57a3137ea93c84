import { useAtomRefresh } from "@effect/atom-react"
import { ConfirmDialog } from "#design-system/dialogs/confirm-dialog.tsx"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { taggedErrorMessage } from "#web/base/tagged-error-message.ts"
import { membersQuery } from "../membership.ts"
import { returnFocusTo } from "../return-focus.ts"

export const MEMBER_WRITE_REFUSALS = [
  "InsufficientRole",
  "MembershipNotFound",
  "SelfTargetBlocked",
  "LastAdminRemovalBlocked",
  "MembershipWriteFailed",
]

interface Props {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly title: string
  readonly body: string
  readonly action: string
  readonly pendingAction: string
  readonly destructive?: boolean
  readonly run: () => Promise<unknown>
  /** The error tags whose own message is shown. */
  readonly refusals: ReadonlyArray<string>
  readonly fallbackError: string
  readonly onDone: () => void
  readonly returnFocusTo: () => HTMLElement | null
  /** The dialog was closed without an attempt. */
  readonly onDismiss?: () => void
}

export const MemberConfirmDialog = (props: Props) => {
  const { onOpenChange, destructive = false } = props
  const refreshMembers = useAtomRefresh(membersQuery)
  const { clearError, error, isPending, run } = useWrite(props.run, {
    onSuccess: () => {
      onOpenChange(false)
      props.onDone()
    },
  })

  const dismiss = () => {
    // After an attempt the dialog is still open only when that has failed, perhaps because the list is out of date.
    if (error === null) props.onDismiss?.()
    else refreshMembers()
    clearError()
    onOpenChange(false)
  }

  return (
    <ConfirmDialog
      open={props.open}
      onOpenChange={dismiss}
      heading={props.title}
      body={props.body}
      confirmLabel={isPending ? props.pendingAction : props.action}
      destructive={destructive}
      isPending={isPending}
      error={error === null ? null : (taggedErrorMessage(error, props.refusals) ?? props.fallbackError)}
      onConfirm={() => void run()}
      onCloseAutoFocus={(event) => returnFocusTo(event, props.returnFocusTo())}
    />
  )
}
