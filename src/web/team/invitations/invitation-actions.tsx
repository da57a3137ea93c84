import { useRef, useState } from "react"
import { ConfirmDialog } from "#design-system/dialogs/confirm-dialog.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  runAfterMenuCloses,
} from "#design-system/menus/dropdown-menu.tsx"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import type { ContributedRow } from "../members/member-rows.ts"
import { focusTargetAfterRemoval, RowMenuTrigger } from "../members/row-menu-trigger.tsx"
import { returnFocusTo } from "../return-focus.ts"
import { resendInvitation, revokeInvitation, sendInvitation, useInvitationWrite } from "./use-invitation-write.ts"

interface Props extends Pick<ContributedRow, "email" | "status"> {
  readonly invitationId: string
}

export const InvitationActions = ({ invitationId, email, status }: Props) => {
  const trigger = useRef<HTMLButtonElement>(null)
  /** Takes the focus in place of the trigger, which leaves with the row of a revoked invitation. */
  const successor = useRef<HTMLElement>(null)
  const [isConfirming, setConfirming] = useState(false)
  const { clearError, error, isPending, write } = useInvitationWrite()

  const askToRevoke = () => {
    clearError()
    setConfirming(true)
  }
  const cancelRevoke = () => {
    getAnalytics().trackEvent("invitation.revoke_cancelled")
    setConfirming(false)
  }
  const revoke = async () => {
    if (await write(revokeInvitation(invitationId))) successor.current = focusTargetAfterRemoval(trigger.current)
    setConfirming(false)
  }

  return (
    <>
      <DropdownMenu modal={false}>
        <RowMenuTrigger name={email} ref={trigger} />
        <DropdownMenuContent align="end" className="min-w-48">
          {status === "invited" ? (
            <>
              <DropdownMenuItem disabled={isPending} onSelect={() => void write(resendInvitation(invitationId))}>
                <Icon icon="ph:paper-plane-tilt" />
                Resend invitation
              </DropdownMenuItem>
              <DropdownMenuItem destructive disabled={isPending} onSelect={runAfterMenuCloses(askToRevoke)}>
                <Icon icon="ph:x-circle" />
                Revoke invitation
              </DropdownMenuItem>
            </>
          ) : (
            <DropdownMenuItem disabled={isPending} onSelect={() => void write(sendInvitation(email))}>
              <Icon icon="ph:paper-plane-tilt" />
              Re-invite
            </DropdownMenuItem>
          )}
        </DropdownMenuContent>
      </DropdownMenu>
      {error && (
        // Along the bottom of the row, which makes room for it: inside the cell it would widen the column.
        <FieldNote isError className="absolute inset-x-0 bottom-2 type-micro">
          {error}
        </FieldNote>
      )}
      <ConfirmDialog
        open={isConfirming}
        onOpenChange={cancelRevoke}
        heading={`Revoke the invitation to ${email}?`}
        body="Their invitation link stops working. This can't be undone; you can invite them again later."
        confirmLabel="Revoke invitation"
        isPending={isPending}
        onConfirm={() => void revoke()}
        onCloseAutoFocus={(event) => returnFocusTo(event, successor.current ?? trigger.current)}
      />
    </>
  )
}
