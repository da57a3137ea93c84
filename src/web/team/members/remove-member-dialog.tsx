import { useAtomRefresh } from "@effect/atom-react"
import { type RefObject, useRef } from "react"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { membersQuery, removeMemberMutation } from "../membership.ts"
import { MEMBER_WRITE_REFUSALS, MemberConfirmDialog } from "./member-confirm-dialog.tsx"
import { focusTargetAfterRemoval } from "./row-menu-trigger.tsx"

export interface MemberDialogProps {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly userId: string
  readonly name: string
  /** The button of the member's menu. */
  readonly trigger: RefObject<HTMLElement | null>
}

export const RemoveMemberDialog = ({ userId, name, trigger, ...state }: MemberDialogProps) => {
  const refreshMembers = useAtomRefresh(membersQuery)
  const successor = useRef<HTMLElement>(null)
  return (
    <MemberConfirmDialog
      {...state}
      title={`Remove ${name} from the team?`}
      body="Their access will be suspended. The content they created stays with your organization, and the skills only they could see move to you."
      action="Remove from team"
      pendingAction="Removing…"
      destructive
      run={() => removeMemberMutation({ path: { userId } })}
      refusals={MEMBER_WRITE_REFUSALS}
      fallbackError="Couldn't remove this member. Try again."
      onDone={() => {
        // Before the refresh, which takes the row and its place in the table away.
        successor.current = focusTargetAfterRemoval(trigger.current)
        refreshMembers()
      }}
      returnFocusTo={() => {
        const target = successor.current ?? trigger.current
        successor.current = null
        return target
      }}
      onDismiss={() => getAnalytics().trackEvent("membership.remove_cancelled")}
    />
  )
}
