import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { ReinstatementAuthorization } from "../common/authorization.ts"
import { admissionRefusals } from "./admission.ts"
import {
  AlreadyOrganizationMember,
  closedInvitationErrors,
  InvitationAcceptFailed,
  InvitationEmailMismatch,
} from "./invitation-errors.ts"
import { InvitationResolveCreatorGate, InvitationResolveRateLimit } from "./invitation-gates.ts"
import { AcceptResult, InvitationToken } from "./invitation.ts"

/** A separate group because a removed member may call it. The middleware that is added last runs first. */
export class InvitationsAcceptGroup extends HttpApiGroup.make("invitationsAccept")
  .add(
    HttpApiEndpoint.post("acceptInvitation", "/invitations/acceptance", {
      payload: InvitationToken,
      success: AcceptResult,
      error: [
        InvitationEmailMismatch,
        AlreadyOrganizationMember,
        ...closedInvitationErrors,
        InvitationAcceptFailed,
        ...admissionRefusals,
      ],
    }),
  )
  .middleware(ReinstatementAuthorization)
  .middleware(InvitationResolveRateLimit)
  .middleware(InvitationResolveCreatorGate)
  .prefix(API_V1_PREFIX) {}
