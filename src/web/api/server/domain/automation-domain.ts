/*
 * Defines the schemas with which the backend checks its automation records, and derives a
 * TypeScript type of the same name from most of them. A template gives the default trigger and
 * instructions, a trigger context and a subject check describe the event behind a run, and a
 * stored run keeps the outcome. The stored forms extend the shared run schemas by spreading their
 * fields, which leaves the checks of those schemas behind, so the checks are attached again here.
 * The tagged errors at the end name the ways in which a request or an attempt can fail.
 */
import { Schema } from "effect"
import { MessageId, OrganizationId, ScheduledJobId, UserId } from "#contract/common/identifiers.ts"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { internalError } from "../../common/api-error.ts"
import { wholeNumberFrom } from "../../common/fields.ts"
import { ConnectorProvider } from "../../connectors/connector-provider.ts"
import { AutomationId, RunId } from "../../automations/automation-ids.ts"
import {
  AutomationRun,
  AutomationRunResult,
  failureCodeNeedsFailure,
  interventionOutcomeNeedsId,
} from "../../automations/automation-run.ts"
import { TemplateAdjustment } from "../../automations/automation-template.ts"
import { AutomationTrigger, TriggerKind } from "../../automations/automation-trigger.ts"
import { PostTarget } from "../../automations/automation.ts"

// The backend's own records of automations and their runs. No endpoint carries them.

export const AutomationTemplateDefinition = Schema.Struct({
  id: Schema.String,
  name: Schema.String,
  description: Schema.String,
  instructions: Schema.String,
  skill: Schema.optionalKey(Schema.Struct({ name: Schema.String, body: Schema.String })),
  defaultTrigger: AutomationTrigger,
  postTarget: PostTarget,
  suggestedConnectors: Schema.Array(Schema.String),
  requiredConnectors: Schema.Array(ConnectorProvider),
  adjustments: Schema.Array(TemplateAdjustment),
  /** The flags that make the template available. */
  flagKeys: Schema.NonEmptyArray(Schema.Literals(Object.values(FEATURE_FLAGS))),
  usageSignal: Schema.String,
})
/**
 * `flagKeys` needs at least one entry, and each must be a value of FEATURE_FLAGS, so a template
 * that names a removed flag no longer passes. `requiredConnectors` is limited to known providers,
 * while `suggestedConnectors` takes any text and must be matched to a provider before use.
 */
export type AutomationTemplateDefinition = typeof AutomationTemplateDefinition.Type

/**
 * The elements can be any JSON value. Their shape isn't checked here, so a reader has to narrow
 * them.
 */
const JsonList = Schema.Array(Schema.Json)

/**
 * `content` is either left out or complete: with `text` but without `sources`, the result is
 * rejected, though the lists may be empty. Spreading copies fields but not checks, so without the
 * `check` call a failure code could be stored without its failure.
 */
export const StoredRunResult = Schema.Struct({
  ...AutomationRunResult.fields,
  content: Schema.optionalKey(
    Schema.Struct({ text: Schema.String, toolCalls: JsonList, sources: JsonList, agentContext: JsonList }),
  ),
}).check(failureCodeNeedsFailure)
export type StoredRunResult = typeof StoredRunResult.Type

/**
 * `result` comes after the spread so that it replaces the field of the same name with the stored
 * form, which can hold `content`. failureCodeNeedsFailure runs twice for a run with a result: once
 * inside StoredRunResult and once on the run itself.
 */
export const StoredAutomationRun = Schema.Struct({
  ...AutomationRun.fields,
  result: Schema.optionalKey(StoredRunResult),
  failureMessageId: Schema.optionalKey(MessageId),
  endedPushedAt: Schema.optionalKey(Schema.Date),
  analyticsAt: Schema.optionalKey(Schema.Date),
}).check(failureCodeNeedsFailure, interventionOutcomeNeedsId)
export type StoredAutomationRun = typeof StoredAutomationRun.Type

/** The event that a run is about. */
export const RunSubject = Schema.Struct({ subjectKey: Schema.String, subjectAt: Schema.Date })
export type RunSubject = typeof RunSubject.Type

export const SubjectDetails = Schema.Struct({
  title: Schema.String,
  attendees: Schema.Array(Schema.String),
  description: Schema.String,
  occursAt: Schema.Date,
  ended: Schema.Boolean,
})
export type SubjectDetails = typeof SubjectDetails.Type

/** What the assistant is told about why it runs. */
export const TriggerContext = Schema.Struct({
  triggerKind: TriggerKind,
  eventType: Schema.String,
  subject: RunSubject,
  details: SubjectDetails,
  attributes: Schema.JsonObject,
  firedAt: Schema.Date,
  subjectStartsIn: Schema.String,
  earlierRuns: Schema.Struct({ count: wholeNumberFrom(0), latestAt: Schema.optionalKey(Schema.Date) }),
  unattended: Schema.Literal(true),
})
/**
 * `earlierRuns` doesn't tie its two fields together: a count of 2 without `latestAt` passes, so a
 * reader must handle the missing date. `unattended` accepts nothing but true.
 */
export type TriggerContext = typeof TriggerContext.Type

/** Whether the event is still planned when its run is due. */
export const SubjectCheck = Schema.Union([
  Schema.Struct({ answer: Schema.Literal("valid"), details: SubjectDetails }),
  Schema.Struct({ answer: Schema.Literal("gone"), reason: Schema.String }),
  Schema.Struct({
    answer: Schema.Literal("changed"),
    reason: Schema.String,
    details: SubjectDetails,
    change: Schema.Literals(["moved", "too_late"]),
  }),
])
/**
 * Narrow on `answer` before reading the rest: "valid" and "changed" have `details`, "gone" has
 * just a reason, and `change` exists for "changed" alone.
 */
export type SubjectCheck = typeof SubjectCheck.Type

/**
 * A plain object of fields, spread so that the ids sit at the top level of the record instead of
 * in a nested one.
 */
const ownedAutomation = { automationId: AutomationId, userId: UserId, organizationId: OrganizationId }

/**
 * Both kinds name the job, but "not_started" has no `runId` or snapshot. It therefore carries the
 * owner, the subject and the target time itself.
 */
export const AutomationJobEnd = Schema.Union([
  Schema.Struct({
    kind: Schema.Literal("closed"),
    runId: RunId,
    jobId: ScheduledJobId,
    snapshot: StoredAutomationRun,
    postsFailureMessage: Schema.Boolean,
  }),
  Schema.Struct({
    kind: Schema.Literal("not_started"),
    jobId: ScheduledJobId,
    ...ownedAutomation,
    subject: RunSubject,
    targetAt: Schema.Date,
    eventType: Schema.String,
  }),
])
export type AutomationJobEnd = typeof AutomationJobEnd.Type

/**
 * `runId` is required in both modes, so the id must exist before the request is made.
 */
export const ManualRunRequest = Schema.Struct({
  mode: Schema.Literals(["run-now", "rerun"]),
  automationId: AutomationId,
  userId: UserId,
  runId: RunId,
  subject: RunSubject,
})
export type ManualRunRequest = typeof ManualRunRequest.Type

/**
 * "gone", "moved" and "too_late" are spelled as in SubjectCheck, where the first is an `answer`
 * and the others are values of `change`. Keep the spellings in step.
 */
export const RunSkipReason = Schema.Literals([
  "automation_disabled",
  "user_missing",
  "duplicate",
  "gone",
  "moved",
  "too_late",
  "template_unavailable",
])
export type RunSkipReason = typeof RunSkipReason.Type

export const AutomationConnectorState = Schema.Struct({
  id: Schema.String,
  connected: Schema.Boolean,
  needsReauth: Schema.Boolean,
  needsApprovalTools: wholeNumberFrom(0),
})
export type AutomationConnectorState = typeof AutomationConnectorState.Type

/**
 * This error, SubjectNeeded and RunInProgress have the same single field, so a handler can tell
 * them apart by tag but not by content.
 */
export class AutomationNotFound extends Schema.TaggedError<AutomationNotFound>()("AutomationNotFound", {
  automationId: AutomationId,
}) {}

export class SubjectNeeded extends Schema.TaggedError<SubjectNeeded>()("SubjectNeeded", {
  automationId: AutomationId,
}) {}

export class RunInProgress extends Schema.TaggedError<RunInProgress>()("RunInProgress", {
  automationId: AutomationId,
}) {}

export class RunNotFound extends Schema.TaggedError<RunNotFound>()("RunNotFound", { runId: RunId }) {}

export class AutomationsError extends internalError<AutomationsError>()("AutomationsError") {}

/** The endpoint responds with the error of the same tag that has no message, so this one isn't disclosed. */
export class InvalidCardAction extends internalError<InvalidCardAction>()("InvalidCardAction") {}

/**
 * The three causes share one tag. A handler that treats a busy thread differently from a failed
 * generation has to read `class`.
 */
export class AttemptFailed extends Schema.TaggedError<AttemptFailed>()("AttemptFailed", {
  class: Schema.Literals(["validation_failed", "generation_failed", "thread_busy"]),
}) {}
