import { useCurrentUser } from "#web/account/current-user.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { MembershipGroup } from "#web/api/team/membership-group.ts"
import type { MemberRow as Member } from "#web/api/team/membership.ts"

export const membersQuery = ApiClient.query(MembershipGroup, "listMembers", { rereadOnFocus: true })
export const organizationQuery = ApiClient.query(MembershipGroup, "getOrganization", { rereadOnFocus: true })
export const memberMergeRunQuery = (userId: string) =>
  ApiClient.query(MembershipGroup, "memberMergeRun", { path: { userId } })

export const renameOrganizationMutation = ApiClient.mutation(MembershipGroup, "renameOrganization")
export const changeRoleMutation = ApiClient.mutation(MembershipGroup, "changeRole")
export const removeMemberMutation = ApiClient.mutation(MembershipGroup, "removeMember")

export const isActiveAdmin = ({ role, status }: Member): boolean => role === "admin" && status === "active"

/**
 * What the viewer may do, going by the members list, which is read again on focus. It only decides what is offered: the
 * backend checks each write.
 */
export const useTeamViewer = () => {
  const viewerId = useCurrentUser()?.id ?? null
  const { data } = useQuery(membersQuery)
  const members = data?.members ?? []
  const viewerIsAdmin = viewerId !== null && members.some((each) => each.userId === viewerId && isActiveAdmin(each))
  return { viewerId, viewerIsAdmin }
}
