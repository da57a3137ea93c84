import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import {
  AlreadyOrganizationMember,
  closedInvitationErrors,
  InvitationDeclineFailed,
  InvitationEmailMismatch,
  InvitationResolveFailed,
} from "./invitation-errors.ts"
import { InvitationResolveCreatorGate, InvitationResolveRateLimit } from "./invitation-gates.ts"
import { InvitationResolution, InvitationToken } from "./invitation.ts"

/** The middleware that is added last runs first. */
export class InvitationsInviteeGroup extends HttpApiGroup.make("invitationsInvitee")
  .add(
    HttpApiEndpoint.post("resolveInvitation", "/invitations/resolution", {
      payload: InvitationToken,
      success: InvitationResolution,
      error: [InvitationEmailMismatch, AlreadyOrganizationMember, ...closedInvitationErrors, InvitationResolveFailed],
    }),
    HttpApiEndpoint.post("declineInvitation", "/invitations/decline", {
      payload: InvitationToken,
      error: [InvitationEmailMismatch, ...closedInvitationErrors, InvitationDeclineFailed],
    }),
  )
  .middleware(Authorization)
  .middleware(InvitationResolveRateLimit)
  .middleware(InvitationResolveCreatorGate)
  .prefix(API_V1_PREFIX) {}
