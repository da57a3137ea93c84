/*
 * Defines who took part in a call, how each person was identified and which role they were given.
 * Observations and speaker references are the input, a MatchDecision carries a conclusion about
 * one participant, and CallParticipant holds the combined state inside a CallRoster. The field
 * groups for what was observed and what was decided are shared, so input and stored state stay in
 * step. Revisions on the decision, the match, the participant and the roster let code tell which
 * state a value belongs to.
 */
import { Schema } from "effect"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import { DesktopParticipantEventKind } from "#contract/capture/transcript.ts"
import { internalError } from "../../common/api-error.ts"
import { MeetingSessionSource, MeetingSessionStatus } from "../../calls/meeting-session.ts"

/**
 * The brand exists only for the type checker. At run time a string of any content decodes, so the
 * brand does not prove that the participant exists.
 */
export const ParticipantRef = Schema.String.pipe(Schema.brand("ParticipantRef"))
export type ParticipantRef = typeof ParticipantRef.Type

export const IdentityRule = Schema.Literals([
  "owner_self_placeholder",
  "owner_name",
  "owner_email",
  "exact_email",
  "observed_email",
  "unique_full_name",
  "llm_assisted",
  "llm_guided",
])
export type IdentityRule = typeof IdentityRule.Type

/**
 * These name the reason behind an automaticRole, so the two are stored together. A participant
 * nobody could place can be unknown with the rule unmatched.
 */
export const RoleRule = Schema.Literals([
  "owner",
  "seller_domain",
  "workplace_domain",
  "public_mailbox",
  "malformed_or_missing_email",
  "domains_unavailable",
  "guided",
  "unmatched",
])
export type RoleRule = typeof RoleRule.Type

export const AutomaticRole = Schema.Literals(["seller", "buyer", "unknown"])
export type AutomaticRole = typeof AutomaticRole.Type

/**
 * The stale case goes with expectedRevision on MatchDecision: a decision made at revision 4 can be
 * told apart from a participant that has since moved to 5. Guidance has no such case, as its
 * outcomes below show.
 */
export const MatchWriteOutcome = Schema.Literals(["applied", "unchanged", "stale", "not_found"])
export type MatchWriteOutcome = typeof MatchWriteOutcome.Type

export const GuidanceWriteOutcome = Schema.Literals(["changed", "unchanged", "not_found"])
export type GuidanceWriteOutcome = typeof GuidanceWriteOutcome.Type

export const MatchMethod = Schema.Literals(["deterministic", "llm"])
export type MatchMethod = typeof MatchMethod.Type

export const MatchVerdict = Schema.Literals(["match", "classify", "role", "abstain"])
export type MatchVerdict = typeof MatchVerdict.Type

/**
 * The identity rules are spread in, so a new rule becomes a possible outcome by itself. With eight
 * rules and the three extra values there are eleven outcomes, and a switch over them has to grow
 * along with the rules.
 */
export const MatchOutcome = Schema.Literals([...IdentityRule.literals, "guided", "abstained", "guided_unavailable"])
export type MatchOutcome = typeof MatchOutcome.Type

export const ReconcileOutcome = Schema.Literals(["ran", "no_change", "candidates_unresolved", "unavailable"])
export type ReconcileOutcome = typeof ReconcileOutcome.Type

export const CallScope = Schema.Struct({
  organizationId: OrganizationId,
  callSessionId: Schema.String,
  source: MeetingSessionSource,
})
export type CallScope = typeof CallScope.Type

/**
 * Label, email and platform are left out when unknown, while isHost must be stated as true or
 * false.
 */
const observed = {
  sourceParticipantId: Schema.String,
  label: Schema.optionalKey(Schema.String),
  email: Schema.optionalKey(Schema.String),
  isHost: Schema.Boolean,
  platform: Schema.optionalKey(Schema.String),
}

export const ParticipantObservation = Schema.Struct({
  kind: DesktopParticipantEventKind,
  ...observed,
  observedAt: Schema.Date,
})
export type ParticipantObservation = typeof ParticipantObservation.Type

export const SpeakerReference = Schema.Struct({
  sourceParticipantId: Schema.String,
  displayName: Schema.String,
  spokeAt: Schema.Date,
})
export type SpeakerReference = typeof SpeakerReference.Type

/**
 * Only the rule, the time and the revision are certain. A match may lack a userId, for instance
 * when it rests on an email or a name, so check each identifying field before using it.
 */
export const IdentityMatch = Schema.Struct({
  rule: IdentityRule,
  userId: Schema.optionalKey(UserId),
  email: Schema.optionalKey(Schema.String),
  displayName: Schema.optionalKey(Schema.String),
  candidateRef: Schema.optionalKey(Schema.String),
  matchedAt: Schema.Date,
  matchedAtRevision: Schema.Finite,
})
export type IdentityMatch = typeof IdentityMatch.Type

/**
 * The match is optional but the role and its rule are not, so a role can be recorded for someone
 * who was never identified.
 */
const decided = { match: Schema.optionalKey(IdentityMatch), automaticRole: AutomaticRole, roleRule: RoleRule }

export const MatchDecision = Schema.Struct({
  participantRef: ParticipantRef,
  expectedRevision: Schema.Finite,
  ...decided,
})
export type MatchDecision = typeof MatchDecision.Type

/**
 * The observation times are optional because a participant can be unobserved, for example known
 * only from having spoken. When supersededBy is set it holds the ref of another participant, so a
 * reader that wants the current one has to follow it.
 */
export const CallParticipant = Schema.Struct({
  ref: ParticipantRef,
  source: MeetingSessionSource,
  ...observed,
  presence: Schema.Literals(["active", "departed", "unobserved"]),
  firstObservedAt: Schema.optionalKey(Schema.Date),
  lastObservedAt: Schema.optionalKey(Schema.Date),
  firstSpokeAt: Schema.optionalKey(Schema.Date),
  guidance: Schema.optionalKey(Schema.String),
  ...decided,
  supersededBy: Schema.optionalKey(ParticipantRef),
  revision: Schema.Finite,
  updatedAt: Schema.Date,
})
export type CallParticipant = typeof CallParticipant.Type

/**
 * The roster has a revision of its own beside the one on each participant, so don't compare one
 * kind with the other.
 */
export const CallRoster = Schema.Struct({
  scope: CallScope,
  status: MeetingSessionStatus,
  revision: Schema.Finite,
  participants: Schema.Array(CallParticipant),
  endedAt: Schema.optionalKey(Schema.Date),
})
export type CallRoster = typeof CallRoster.Type

/**
 * The whole participant comes back even when nothing changed, so the caller needs the outcome to
 * know whether there was a write to react to.
 */
export const SpeakerAssociation = Schema.Struct({
  participant: CallParticipant,
  outcome: Schema.Literals(["created", "changed", "unchanged"]),
})
export type SpeakerAssociation = typeof SpeakerAssociation.Type

/**
 * The scope fields lie flat in the request, whereas CallRoster nests them under scope. Without a
 * participantRef the request names the call as a whole.
 */
export const ReconcileRequest = Schema.Struct({
  ...CallScope.fields,
  trigger: Schema.Literals(["observation", "candidates", "manual"]),
  participantRef: Schema.optionalKey(ParticipantRef),
})
export type ReconcileRequest = typeof ReconcileRequest.Type

export class RegistryUnavailable extends internalError<RegistryUnavailable>()("RegistryUnavailable") {}

export class CallCapacityExceeded extends internalError<CallCapacityExceeded>()("CallCapacityExceeded") {}
