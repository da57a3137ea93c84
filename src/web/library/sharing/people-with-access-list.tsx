/*
 * Renders the people named in an entry's access policy, the author first and then the invitees.
 * Both share one row layout and differ in what stands at its end, a badge or a menu. Choosing to
 * remove access only reports the user's id through `onRevoke`; the list changes when the parent
 * passes new invitees.
 */
import { type ReactNode, useId } from "react"
import { InitialsAvatar } from "#design-system/content/initials-avatar.tsx"
import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { DropdownMenuItem, DropdownMenuSeparator } from "#design-system/menus/dropdown-menu.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import type { AccessPolicy, Author, Invitee } from "#web/api/library/entry-access.ts"
import { ChoiceMenu, ViewerRoleChoice } from "./choice-menu.tsx"

interface PersonRowProps {
  readonly person: Author
  /**
   * Joined to the name as it is, so it brings its own leading space, as in " (you)".
   */
  readonly suffix?: string
  /**
   * Becomes the id of the name's element, so that a control in the row can refer to it.
   */
  readonly nameId?: string
  readonly children: ReactNode
}

const PersonRow = ({ person: { email, name }, suffix = "", nameId, children }: PersonRowProps) => (
  <li className="flex items-center gap-3 py-1.5">
    <InitialsAvatar name={name} email={email} className="type-micro" />
    <div className="min-w-0 flex-1">
      <TruncatedText id={nameId} text={name + suffix} className="type-button" />
      <TruncatedText text={email} side="bottom" className="type-helper text-muted-foreground" />
    </div>
    {children}
  </li>
)

interface InviteeAccessRowProps {
  readonly invitee: Invitee
  readonly pending: boolean
  readonly onRevoke: (userId: string) => void
}

export const InviteeAccessRow = ({ invitee, pending, onRevoke }: InviteeAccessRowProps) => {
  // The menu shows the same "Viewer" value in every invitee's row, so the name is tied to it as
  // its description.
  const nameId = useId()
  return (
    <PersonRow person={invitee} nameId={nameId}>
      <ChoiceMenu variant="ghost" align="end" aria-describedby={nameId} disabled={pending} value="Viewer">
        <ViewerRoleChoice />
        <DropdownMenuSeparator />
        <DropdownMenuItem destructive onSelect={() => onRevoke(invitee.userId)}>
          Remove access
        </DropdownMenuItem>
      </ChoiceMenu>
    </PersonRow>
  )
}

interface PeopleWithAccessListProps {
  readonly policy: AccessPolicy
  readonly authorIsViewer: boolean
  /** Listed only when there is an `onRevoke`. */
  readonly invitees?: ReadonlyArray<Invitee>
  /**
   * Affects the invitees' menus only, as the author's row has no control.
   */
  readonly pending?: boolean
  readonly onRevoke?: (userId: string) => void
}

export const PeopleWithAccessList = (props: PeopleWithAccessListProps) => {
  const { authorIsViewer, invitees = [], onRevoke, pending = false, policy } = props
  const labelId = useId()
  return (
    <div>
      <h3 id={labelId} className="mb-1 type-label">
        People with access
      </h3>
      {/* The padding keeps the focus rings from being clipped. */}
      <ul aria-labelledby={labelId} className="-mx-1 max-h-60 overflow-y-auto px-1">
        <PersonRow person={policy.author} suffix={authorIsViewer ? " (you)" : ""}>
          <Badge variant="secondary">Author</Badge>
        </PersonRow>
        {onRevoke &&
          invitees.map((invitee) => (
            <InviteeAccessRow key={invitee.userId} invitee={invitee} pending={pending} onRevoke={onRevoke} />
          ))}
      </ul>
    </div>
  )
}
