/*
 * Defines the errors that the invitation endpoints and their gates declare. Classes with data of
 * their own list their fields through `Schema.TaggedError`; the rest give `apiError` just a tag
 * and a status. Many share a status, so the tag is what identifies the case.
 * `InvitationLinkUnavailable` has no status here, because the gates attach the 404 themselves.
 */
import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"
import { InvitationStatus } from "./invitation.ts"

export const INVITATION_ALREADY_OPEN_MESSAGE = "An invitation is already open for this address."
export const INVITEE_ALREADY_MEMBER_MESSAGE = "This person is already on your team."

export class InvitationNotFound extends Schema.TaggedError<InvitationNotFound>()(
  "InvitationNotFound",
  { invitationId: Schema.String },
  { httpApiStatus: 404 },
) {}

export class InvitationExpired extends Schema.TaggedError<InvitationExpired>()(
  "InvitationExpired",
  { invitationId: Schema.String },
  { httpApiStatus: 410 },
) {}

/**
 * Carries the status so that a caller can tell accepted from declined or revoked. The schema
 * admits any `InvitationStatus`, even "pending", so the type alone doesn't prove that the
 * invitation is closed.
 */
export class InvitationAlreadyResolved extends Schema.TaggedError<InvitationAlreadyResolved>()(
  "InvitationAlreadyResolved",
  { invitationId: Schema.String, status: InvitationStatus },
  { httpApiStatus: 409 },
) {}

/** The errors for an invitation that can no longer be used. */
export const closedInvitationErrors = [InvitationNotFound, InvitationAlreadyResolved, InvitationExpired] as const

export class InvitationForbidden extends apiError<InvitationForbidden>()("InvitationForbidden", 403) {}

/**
 * The invitee's side of membership, declared by accepting and resolving but not by declining. The
 * admin's side is `InviteeAlreadyMember`, which answers 409.
 */
export class AlreadyOrganizationMember extends apiError<AlreadyOrganizationMember>()(
  "AlreadyOrganizationMember",
  403,
) {}

/**
 * Both addresses go to the client in the error.
 */
export class InvitationEmailMismatch extends Schema.TaggedError<InvitationEmailMismatch>()(
  "InvitationEmailMismatch",
  { invitedEmail: Schema.String, signedInEmail: Schema.String },
  { httpApiStatus: 403 },
) {}

/**
 * Declared by both creating and resending, whereas `InvitationAlreadyOpen` and
 * `InviteeAlreadyMember` belong to creating alone.
 */
export class InviteeAlreadyOnTeam extends apiError<InviteeAlreadyOnTeam>()("InviteeAlreadyOnTeam", 409) {}

export class InvitationAlreadyOpen extends apiError<InvitationAlreadyOpen>()("InvitationAlreadyOpen", 409) {}

export class InviteeAlreadyMember extends apiError<InviteeAlreadyMember>()("InviteeAlreadyMember", 409) {}

/**
 * Shared by the admin's create and resend endpoints and by both rate limit gates, so a change here
 * reaches signed-out previews too.
 */
export class InvitationRateLimitExceeded extends apiError<InvitationRateLimitExceeded>()(
  "InvitationRateLimitExceeded",
  429,
) {}

/**
 * From here to `InvitationDeclineFailed` there is one 500 for each operation, so the tag names the
 * operation that failed.
 */
export class InvitationCreateFailed extends apiError<InvitationCreateFailed>()("InvitationCreateFailed", 500) {}

export class InvitationListFailed extends apiError<InvitationListFailed>()("InvitationListFailed", 500) {}

export class InvitationViewFailed extends apiError<InvitationViewFailed>()("InvitationViewFailed", 500) {}

export class InvitationResendFailed extends apiError<InvitationResendFailed>()("InvitationResendFailed", 500) {}

export class InvitationRevokeFailed extends apiError<InvitationRevokeFailed>()("InvitationRevokeFailed", 500) {}

export class InvitationResolveFailed extends apiError<InvitationResolveFailed>()("InvitationResolveFailed", 500) {}

export class InvitationAcceptFailed extends apiError<InvitationAcceptFailed>()("InvitationAcceptFailed", 500) {}

export class InvitationDeclineFailed extends apiError<InvitationDeclineFailed>()("InvitationDeclineFailed", 500) {}

/** Sent as a 404 without a body, so that a link reveals nothing. */
export class InvitationLinkUnavailable extends Schema.TaggedError<InvitationLinkUnavailable>()(
  "InvitationLinkUnavailable",
  {},
) {}
