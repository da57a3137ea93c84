/*
 * Declares the runtime schemas, with the static types derived from them, for organization
 * memberships, their history, invitations, join requests and admissions. An admission ties these
 * together: its record names the door used, the invitation or join request behind it, the steps
 * reached and, if there was one, the merge run. Invitation and join-request schemas build on the
 * shared team modules and add branded ids and dates. The tagged errors at the end carry the ids or
 * counts needed to report a failure.
 */
import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import { AdmissionOutcome } from "../../team/admission.ts"
import { Invitation } from "../../team/invitation.ts"
import { JoinRequestResolutionView, JoinRequestStatus } from "../../team/join-request.ts"
import { MemberRole, MembershipStatus } from "../../team/membership.ts"

/**
 * A brand exists for the type checker: at run time the value is a plain string, and no format or
 * length is checked here. It stops, for example, an InvitationId from being passed where a
 * MembershipId is expected.
 */
export const MembershipId = Schema.String.pipe(Schema.brand("MembershipId"))
export type MembershipId = typeof MembershipId.Type

export const InvitationId = Schema.String.pipe(Schema.brand("InvitationId"))
export type InvitationId = typeof InvitationId.Type

export const JoinRequestId = Schema.String.pipe(Schema.brand("JoinRequestId"))
export type JoinRequestId = typeof JoinRequestId.Type

export const MergeRunId = Schema.String.pipe(Schema.brand("MergeRunId"))
export type MergeRunId = typeof MergeRunId.Type

export const AdmissionRecordId = Schema.String.pipe(Schema.brand("AdmissionRecordId"))
export type AdmissionRecordId = typeof AdmissionRecordId.Type

/** The id of the invitation or join request through which a user joined. */
export const DoorArtifactId = Schema.String.pipe(Schema.brand("DoorArtifactId"))
/**
 * Its brand differs from those of InvitationId and JoinRequestId, so either id must be converted
 * explicitly before it fits here. The string itself doesn't tell which kind it is; AdmissionRecord
 * keeps `door` beside it for that.
 */
export type DoorArtifactId = typeof DoorArtifactId.Type

/**
 * `userId` may be null, so code that looks up a user through a membership must handle a row
 * without one.
 */
export const Membership = Schema.Struct({
  id: MembershipId,
  organizationId: OrganizationId,
  userId: Schema.NullOr(UserId),
  role: MemberRole,
  status: MembershipStatus,
  origin: Schema.Literals(["founding", "admission-created"]),
  createdAt: Schema.Date,
  updatedAt: Schema.Date,
})
export type Membership = typeof Membership.Type

/**
 * Adds a required `joinedAt`, so a plain Membership doesn't fit. The `status` field is taken over
 * unnarrowed, so the type alone doesn't prove which status the row has.
 */
export const ActiveMembership = Schema.Struct({ ...Membership.fields, joinedAt: Schema.Date })
export type ActiveMembership = typeof ActiveMembership.Type

export const MemberIdentity = Schema.Struct({
  userId: UserId,
  displayName: NullableText,
  email: Schema.String,
  avatarUrl: NullableText,
})
export type MemberIdentity = typeof MemberIdentity.Type

export const RosterEntry = Schema.Struct({ membership: ActiveMembership, identity: Schema.NullOr(MemberIdentity) })
export type RosterEntry = typeof RosterEntry.Type

export const MembershipHistoryEvent = Schema.Literals(["added", "role_changed", "removed"])
export type MembershipHistoryEvent = typeof MembershipHistoryEvent.Type

/**
 * `eventType` is a plain string rather than MembershipHistoryEvent, so a record with another event
 * name still decodes, and readers must narrow it themselves.
 */
export const MembershipHistoryRecord = Schema.Struct({
  id: Schema.String,
  position: Schema.Finite,
  organizationId: OrganizationId,
  membershipId: MembershipId,
  eventType: Schema.String,
  actorUserId: Schema.NullOr(UserId),
  memberUserId: Schema.NullOr(UserId),
  payload: Schema.Json,
  createdAt: Schema.Date,
})
export type MembershipHistoryRecord = typeof MembershipHistoryRecord.Type

export const AdmissionDoor = Schema.Literals(["invitation", "join-request"])
export type AdmissionDoor = typeof AdmissionDoor.Type

/**
 * `progress`, `status`, `mergeRunId` and `completedAt` are checked independently. Code that moves
 * an admission forward has to keep them in step, because the schema accepts an empty or reordered
 * `progress` with any status.
 */
export const AdmissionRecord = Schema.Struct({
  id: AdmissionRecordId,
  targetOrganizationId: OrganizationId,
  joiningUserId: UserId,
  door: AdmissionDoor,
  artifactId: DoorArtifactId,
  role: MemberRole,
  actorUserId: Schema.NullOr(UserId),
  /** The steps reached so far. */
  progress: Schema.Array(
    Schema.Literals(["artifact_resolved", "roster_added", "identity_repointed", "merge_executed"]),
  ),
  status: Schema.Literals(["in_flight", "completed", "refused"]),
  mergeRunId: Schema.NullOr(MergeRunId),
  createdAt: Schema.Date,
  updatedAt: Schema.Date,
  completedAt: Schema.NullOr(Schema.Date),
})
export type AdmissionRecord = typeof AdmissionRecord.Type

/**
 * Without a merge the `mergeRunId` key is left out, whereas AdmissionRecord stores null, so a null
 * must be dropped when converting.
 */
export const AdmissionResult = Schema.Struct({ outcome: AdmissionOutcome, mergeRunId: Schema.optionalKey(MergeRunId) })
export type AdmissionResult = typeof AdmissionResult.Type

/**
 * Fields after the spread replace those of the same name in Invitation, so the spread has to stay
 * first. The last four may be absent, null or set.
 */
export const StoredInvitation = Schema.Struct({
  ...Invitation.fields,
  id: InvitationId,
  organizationId: OrganizationId,
  invitedByUserId: UserId,
  createdAt: Schema.Date,
  expiresAt: Schema.Date,
  viewedAt: Schema.optionalKey(Schema.NullOr(Schema.Date)),
  resolvedAt: Schema.optionalKey(Schema.NullOr(Schema.Date)),
  lastResentByUserId: Schema.optionalKey(Schema.NullOr(UserId)),
  revokedByUserId: Schema.optionalKey(Schema.NullOr(UserId)),
})
export type StoredInvitation = typeof StoredInvitation.Type

export const JoinRequest = Schema.Struct({
  id: JoinRequestId,
  requesterUserId: UserId,
  requesterOrganizationId: OrganizationId,
  targetOrganizationId: OrganizationId,
  status: JoinRequestStatus,
  resolvedByUserId: Schema.optionalKey(UserId),
  createdAt: Schema.Date,
  resolvedAt: Schema.optionalKey(Schema.Date),
})
export type JoinRequest = typeof JoinRequest.Type

/**
 * `mergeRunId` is required here, unlike in AdmissionResult.
 */
export const JoinRequestResolution = Schema.Struct({
  ...JoinRequestResolutionView.fields,
  request: JoinRequest,
  mergeRunId: MergeRunId,
})
export type JoinRequestResolution = typeof JoinRequestResolution.Type

export class MembershipExists extends Schema.TaggedError<MembershipExists>()("MembershipExists", {
  organizationId: OrganizationId,
  userId: UserId,
}) {}

export class FounderNotResolved extends Schema.TaggedError<FounderNotResolved>()("FounderNotResolved", {
  organizationId: OrganizationId,
  userCount: Schema.Finite,
}) {}

export class AdmissionDoorNotRegistered extends Schema.TaggedError<AdmissionDoorNotRegistered>()(
  "AdmissionDoorNotRegistered",
  { door: AdmissionDoor },
) {}
