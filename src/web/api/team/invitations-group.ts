/*
 * Declares the HTTP contract for creating, listing, resending and revoking invitations. The
 * endpoints share the errors in `adminErrors`, and each adds a failure of its own. Resending and
 * revoking also declare `closedInvitationErrors`, since the invitation they name may be gone,
 * resolved or expired. The middleware and prefix calls follow `add` because they apply to
 * endpoints already in the group; one added after them would miss both.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { readableItems } from "#contract/common/readable-items.ts"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { created } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import {
  closedInvitationErrors,
  InvitationAlreadyOpen,
  InvitationCreateFailed,
  InvitationForbidden,
  InvitationListFailed,
  InvitationRateLimitExceeded,
  InvitationResendFailed,
  InvitationRevokeFailed,
  InviteeAlreadyMember,
  InviteeAlreadyOnTeam,
} from "./invitation-errors.ts"
import { Invitation } from "./invitation.ts"
import { RoleCheckFailed } from "./membership-errors.ts"

/**
 * Shared by resend and revoke. The key has to match `:invitationId` in both paths, so rename them
 * together.
 */
const params = { invitationId: UuidText }
/**
 * Spread into all four endpoints, so an error added here widens each of their contracts. `as
 * const` keeps the list a tuple of exact classes.
 */
const adminErrors = [InvitationForbidden, RoleCheckFailed] as const

/** The admin's side of invitations. */
export class InvitationsGroup extends HttpApiGroup.make("invitations")
  .add(
    HttpApiEndpoint.post("createInvitation", "/invitations", {
      payload: Schema.Struct({ email: Schema.String }),
      success: created(Invitation),
      error: [
        ...adminErrors,
        InvitationAlreadyOpen,
        InviteeAlreadyMember,
        InvitationRateLimitExceeded,
        InviteeAlreadyOnTeam,
        InvitationCreateFailed,
      ],
    }),
    HttpApiEndpoint.get("listInvitations", "/invitations", {
      success: readableItems(Invitation),
      error: [...adminErrors, InvitationListFailed],
    }),
    HttpApiEndpoint.post("resendInvitation", "/invitations/:invitationId/resend", {
      params,
      success: Invitation,
      error: [
        ...adminErrors,
        ...closedInvitationErrors,
        InvitationRateLimitExceeded,
        InviteeAlreadyOnTeam,
        InvitationResendFailed,
      ],
    }),
    HttpApiEndpoint.post("revokeInvitation", "/invitations/:invitationId/revoke", {
      params,
      success: Invitation,
      error: [...adminErrors, ...closedInvitationErrors, InvitationRevokeFailed],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
