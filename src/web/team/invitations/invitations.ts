import { ApiClient } from "#web/api/client/api-client.ts"
import { InvitationsGroup } from "#web/api/team/invitations-group.ts"

export const invitationsQuery = ApiClient.query(InvitationsGroup, "listInvitations", { rereadOnFocus: true })
export const readInvitations = ApiClient.mutation(InvitationsGroup, "listInvitations")
export const createInvitationMutation = ApiClient.mutation(InvitationsGroup, "createInvitation")
export const resendInvitationMutation = ApiClient.mutation(InvitationsGroup, "resendInvitation")
export const revokeInvitationMutation = ApiClient.mutation(InvitationsGroup, "revokeInvitation")
