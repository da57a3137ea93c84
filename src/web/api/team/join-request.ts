/*
 * Describes requests to join an existing team, the suggestions that lead to them, and their
 * errors. `JoinRequestView` is the base shape: the row extends it and the resolution nests it.
 * Each type is derived from the schema of the same name, so the two can't drift apart.
 */
import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { apiError } from "../common/api-error.ts"
import { AdmissionOutcome } from "./admission.ts"

/**
 * Has no expired state; expiry shows up as the error `JoinRequestExpired`.
 */
export const JoinRequestStatus = Schema.Literals(["pending", "approved", "declined", "withdrawn"])
export type JoinRequestStatus = typeof JoinRequestStatus.Type

/**
 * The schema doesn't tie the two nullable resolution fields to `status`: a pending request with a
 * `resolvedAt` would still decode.
 */
export const JoinRequestView = Schema.Struct({
  id: Schema.String,
  requesterUserId: Schema.String,
  requesterOrganizationId: Schema.String,
  targetOrganizationId: Schema.String,
  status: JoinRequestStatus,
  createdAt: Schema.String,
  resolvedByUserId: NullableText,
  resolvedAt: NullableText,
})
export type JoinRequestView = typeof JoinRequestView.Type

export const JoinRequestRow = Schema.Struct({ ...JoinRequestView.fields, requesterEmail: NullableText })
export type JoinRequestRow = typeof JoinRequestRow.Type

/**
 * "reinstated" is not accepted as an outcome here, and `mergeRunId` is required, while
 * `AcceptResult` allows the one and may omit the other.
 */
export const JoinRequestResolutionView = Schema.Struct({
  request: JoinRequestView,
  outcome: AdmissionOutcome.pick(["merged", "repointed"]),
  mergeRunId: Schema.String,
  conflict: Schema.Boolean,
})
export type JoinRequestResolutionView = typeof JoinRequestResolutionView.Type

/**
 * `Schema.Finite` keeps out NaN and infinities, but would let 2.5 or -1 through as a count.
 */
export const DiscoveredTeam = Schema.Struct({
  organizationId: Schema.String,
  displayText: Schema.String,
  activeMemberCount: Schema.Finite,
  adminEmail: NullableText,
})
export type DiscoveredTeam = typeof DiscoveredTeam.Type

export const DiscoveredTeamsResult = Schema.Struct({
  teams: Schema.Array(DiscoveredTeam),
  /** Why no team is suggested. */
  skipReason: Schema.NullOr(Schema.Literals(["public_mailbox_domain", "nothing_qualified"])),
})
export type DiscoveredTeamsResult = typeof DiscoveredTeamsResult.Type

export class OrganizationNotDiscoverable extends apiError<OrganizationNotDiscoverable>()(
  "OrganizationNotDiscoverable",
  404,
) {}

export class JoinRequestNotFound extends apiError<JoinRequestNotFound>()("JoinRequestNotFound", 404) {}

/**
 * Shares 404 with the two errors above, so the status alone doesn't show that the caller lacks the
 * admin role.
 */
export class NotOrganizationAdmin extends apiError<NotOrganizationAdmin>()("NotOrganizationAdmin", 404) {}

export class JoinRequestAlreadyResolved extends apiError<JoinRequestAlreadyResolved>()(
  "JoinRequestAlreadyResolved",
  409,
) {}

export class JoinRequestExpired extends apiError<JoinRequestExpired>()("JoinRequestExpired", 409) {}

export class JoinRequestRateLimited extends apiError<JoinRequestRateLimited>()("JoinRequestRateLimited", 429) {}

/**
 * Same status as `JoinRequestRateLimited`, but it also says when to ask again. `askAgainAfter` is
 * plain text to the schema, so its format isn't checked.
 */
export class JoinRequestDeclinedRecently extends Schema.TaggedError<JoinRequestDeclinedRecently>()(
  "JoinRequestDeclinedRecently",
  { message: Schema.String, askAgainAfter: Schema.String },
  { httpApiStatus: 429 },
) {}
