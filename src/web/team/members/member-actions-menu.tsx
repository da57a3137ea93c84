import { useAtomRefresh } from "@effect/atom-react"
import { useRef, useState } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  runAfterMenuCloses,
} from "#design-system/menus/dropdown-menu.tsx"
import type { MemberRole } from "#web/api/team/membership.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { changeRoleMutation, membersQuery } from "../membership.ts"
import { DataMoveDialog } from "./data-move-dialog.tsx"
import { MEMBER_WRITE_REFUSALS, MemberConfirmDialog } from "./member-confirm-dialog.tsx"
import { RemoveMemberDialog } from "./remove-member-dialog.tsx"
import { RowMenuTrigger } from "./row-menu-trigger.tsx"

/** By the role that the member is to get. */
export const ROLE_CHANGE_TEXTS = {
  admin: {
    action: "Make admin",
    title: (name: string) => `Make ${name} an admin?`,
    body: "They'll be able to change other members' roles.",
  },
  member: {
    action: "Remove admin role",
    title: (name: string) => `Remove ${name}'s admin role?`,
    body: "They'll become a member.",
  },
} as const

interface Props {
  readonly userId: string
  readonly name: string
  readonly role: MemberRole
  readonly demotionBlocked: boolean
}

type DialogName = "role" | "removal" | "data-move"

export const MemberActionsMenu = ({ userId, name, role, demotionBlocked }: Props) => {
  const trigger = useRef<HTMLButtonElement>(null)
  const refreshMembers = useAtomRefresh(membersQuery)
  const [openDialog, setOpenDialog] = useState<DialogName | null>(null)
  const otherRole = role === "admin" ? "member" : "admin"
  // Fixed when the dialog opens: the refreshed row would otherwise reverse its words while it fades out.
  const [target, setTarget] = useState<MemberRole>(otherRole)
  const texts = ROLE_CHANGE_TEXTS[target]

  const open = (dialog: DialogName) =>
    runAfterMenuCloses(() => {
      setTarget(otherRole)
      setOpenDialog(dialog)
    })
  const stateOf = (dialog: DialogName) => ({
    open: openDialog === dialog,
    onOpenChange: (isOpen: boolean) => setOpenDialog(isOpen ? dialog : null),
  })

  return (
    <>
      <DropdownMenu
        modal={false}
        onOpenChange={(isOpen) => isOpen && getAnalytics().trackEvent("membership.role_menu_opened")}
      >
        <RowMenuTrigger name={name} ref={trigger} />
        <DropdownMenuContent align="end" className="min-w-48">
          <DropdownMenuItem disabled={otherRole === "member" && demotionBlocked} onSelect={open("role")}>
            <Icon icon="ph:shield-check" />
            {ROLE_CHANGE_TEXTS[otherRole].action}
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <DropdownMenuItem destructive onSelect={open("removal")}>
            <Icon icon="ph:user-minus" />
            Remove from team
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={open("data-move")}>
            <Icon icon="ph:package" />
            Check data move
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <MemberConfirmDialog
        {...stateOf("role")}
        title={texts.title(name)}
        body={texts.body}
        action={texts.action}
        pendingAction="Saving…"
        run={() => changeRoleMutation({ path: { userId }, payload: { role: target } })}
        refusals={MEMBER_WRITE_REFUSALS}
        fallbackError="Couldn't change the role. Try again."
        onDone={refreshMembers}
        returnFocusTo={() => trigger.current}
      />
      <RemoveMemberDialog {...stateOf("removal")} userId={userId} name={name} trigger={trigger} />
      <DataMoveDialog {...stateOf("data-move")} userId={userId} name={name} trigger={trigger} />
    </>
  )
}
