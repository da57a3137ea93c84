import { useCurrentUser } from "#web/account/current-user.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { retryTransient, useQuery } from "#web/api/hooks/use-query.ts"
import { isStored, sendOrConfirm } from "#web/api/hooks/write.ts"
import { MembershipGroup } from "#web/api/team/membership-group.ts"
import type { MemberRole, MemberRow as Member } from "#web/api/team/membership.ts"

export const membersQuery = ApiClient.query(MembershipGroup, "listMembers", { rereadOnFocus: true })
export const organizationQuery = ApiClient.query(MembershipGroup, "getOrganization", { rereadOnFocus: true })
export const memberMergeRunQuery = (userId: string) =>
  ApiClient.query(MembershipGroup, "memberMergeRun", { path: { userId } })

const readMembers = ApiClient.mutation(MembershipGroup, "listMembers")
const readOrganization = ApiClient.mutation(MembershipGroup, "getOrganization")
const sendName = ApiClient.mutation(MembershipGroup, "renameOrganization")
const sendRole = ApiClient.mutation(MembershipGroup, "changeRole")
const sendRemoval = ApiClient.mutation(MembershipGroup, "removeMember")

const readMember = async (userId: string) => (await readMembers()).members.find((member) => member.userId === userId)

export const renameOrganization = (name: string): Promise<void> =>
  sendOrConfirm(() => sendName({ payload: { name } }), isStored(readOrganization, { name: name.trim() }))

export const changeRole = (userId: string, role: MemberRole): Promise<void> =>
  sendOrConfirm(
    () => sendRole({ path: { userId }, payload: { role } }),
    async () => (await readMember(userId))?.role === role,
  )

export const removeMember = (userId: string): Promise<void> =>
  sendOrConfirm(
    () => sendRemoval({ path: { userId } }),
    async () => (await readMember(userId))?.status !== "active",
  )

export const isActiveAdmin = ({ role, status }: Member): boolean => role === "admin" && status === "active"

/**
 * What the viewer may do, going by the members list, which is read again on focus. It only decides what is offered: the
 * backend checks each write.
 */
export const useTeamViewer = () => {
  const viewerId = useCurrentUser()?.id ?? null
  const { data } = useQuery(membersQuery, { retry: retryTransient })
  const members = data?.members ?? []
  const viewerIsAdmin = viewerId !== null && members.some((each) => each.userId === viewerId && isActiveAdmin(each))
  return { viewerId, viewerIsAdmin }
}
