import { useQuery } from "#web/api/hooks/use-query.ts"
import type { MemberList } from "#web/api/team/membership.ts"
import type { ContributedRow, ContributedRows } from "../members/member-rows.ts"
import { InvitationActions } from "./invitation-actions.tsx"
import { invitationRows } from "./invitation-rows.ts"
import { invitationsQuery } from "./invitations.ts"

const withActions = (row: Omit<ContributedRow, "actions">): ContributedRow => ({
  ...row,
  actions: <InvitationActions invitationId={row.key} email={row.email} status={row.status} />,
})

export const useInvitationRows = (members: MemberList | undefined): ContributedRows => {
  const { data = [], error } = useQuery(invitationsQuery)
  if (error !== null) return { rows: [], failed: true }
  return { rows: invitationRows(data, members?.members ?? []).map(withActions), failed: false }
}
