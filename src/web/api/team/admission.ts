/*
 * Holds the possible outcomes of joining a team and the errors that stop it. Five of the errors
 * answer 409, so a client has to tell them apart by tag, not by status. They are gathered in
 * `admissionRefusals`, which the accept endpoint spreads into its own error list.
 */
import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"

/** How a user joined a team: with their content, without any, or again after a removal. */
export const AdmissionOutcome = Schema.Literals(["merged", "repointed", "reinstated"])
/**
 * Derived from the schema, so a new literal reaches both. The join request schema picks two of
 * these literals by name.
 */
export type AdmissionOutcome = typeof AdmissionOutcome.Type

/**
 * A reason must be listed here before `MergeRefused` can carry it.
 */
const MergeRefusalReason = Schema.Literals([
  "MergeOrganizationsInvalid",
  "SourceOrganizationRetired",
  "TargetOrganizationRetired",
  "SourceOrganizationNotSingleMember",
  "TargetOrganizationBeingMerged",
  "ActiveRecordingSession",
])

export class AlreadyOnAnotherTeam extends Schema.TaggedError<AlreadyOnAnotherTeam>()(
  "AlreadyOnAnotherTeam",
  { organizationId: Schema.String, userId: Schema.String },
  { httpApiStatus: 409 },
) {}

export class RemovedIdentityRefused extends Schema.TaggedError<RemovedIdentityRefused>()(
  "RemovedIdentityRefused",
  { organizationId: Schema.String, userId: Schema.String },
  { httpApiStatus: 409 },
) {}

export class AdmissionInFlightBlocked extends Schema.TaggedError<AdmissionInFlightBlocked>()(
  "AdmissionInFlightBlocked",
  { userId: Schema.String },
  { httpApiStatus: 409 },
) {}

/**
 * `detail` may be missing, but a present key must hold a string; an explicit undefined is
 * rejected.
 */
export class MergeRefused extends Schema.TaggedError<MergeRefused>()(
  "MergeRefused",
  { reason: MergeRefusalReason, detail: Schema.optionalKey(Schema.String) },
  { httpApiStatus: 409 },
) {}

export class LastAdminDepartureBlocked extends apiError<LastAdminDepartureBlocked>()(
  "LastAdminDepartureBlocked",
  409,
) {}

/**
 * Not part of `admissionRefusals`, so endpoints that spread that list don't declare it.
 */
export class AdmissionRunNotFound extends Schema.TaggedError<AdmissionRunNotFound>()(
  "AdmissionRunNotFound",
  {},
  { httpApiStatus: 404 },
) {}

/** The errors for a user who can't join, by invitation or by request. */
export const admissionRefusals = [
  AlreadyOnAnotherTeam,
  RemovedIdentityRefused,
  MergeRefused,
  AdmissionInFlightBlocked,
  LastAdminDepartureBlocked,
] as const
