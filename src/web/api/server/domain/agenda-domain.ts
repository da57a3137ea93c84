/*
 * Defines the shapes in which the backend edits, lists and tracks meeting agendas, as schemas that
 * check values at runtime and also give the static types. An edit holds topics with nested items,
 * and both share the same entry fields. A tracking answer refers to entries by id and must bring
 * evidence for each one discussed. The remaining records describe transcript turns and the people
 * on a call, followed by two errors.
 */
import { Schema } from "effect"
import { NullableText, UuidText } from "#contract/common/field-kinds.ts"
import { ThreadId } from "#contract/common/identifiers.ts"
import { internalError } from "../../common/api-error.ts"
import { listUpTo, wholeNumberFrom } from "../../common/fields.ts"
import { AgendaId } from "../../agendas/agenda-id.ts"
import {
  AGENDA_ITEMS_MAX,
  AGENDA_LABEL_MAX,
  AGENDA_TOPICS_MAX,
  AgendaItemKind,
  AgendaLabel,
} from "../../agendas/meeting-agenda.ts"

// The backend's own records of editing and tracking an agenda. No endpoint carries them.

/** The assistant reads these error messages, so they say how to fix the input. */
const EditableLabel = Schema.String.check(
  Schema.makeFilter((label) => label.trim() !== "" || "must not be blank. Write a short label."),
  Schema.isMaxLength(AGENDA_LABEL_MAX, { message: "is over 300 characters. Write a short label." }),
)

/** An entry without an id is a new one. */
const editableEntry = { id: Schema.NullOr(UuidText), text: EditableLabel, kind: AgendaItemKind }

/**
 * Topics and their items each have their own limit, and a null id may occur at either level, so a
 * new topic can arrive together with new items.
 */
export const AgendaEdit = Schema.Struct({
  /** 0 if the thread has no agenda. */
  expectedRevision: wholeNumberFrom(0),
  title: AgendaLabel,
  topics: listUpTo(
    AGENDA_TOPICS_MAX,
    Schema.Struct({ ...editableEntry, items: listUpTo(AGENDA_ITEMS_MAX, Schema.Struct(editableEntry)) }),
  ),
})
export type AgendaEdit = typeof AgendaEdit.Type

/**
 * threadId is always present but may be null, whereas customName and deletedAt are left out
 * altogether when they don't apply.
 */
export const AgendaArtifactSummary = Schema.Struct({
  id: AgendaId,
  threadId: Schema.NullOr(ThreadId),
  meeting: Schema.Struct({ title: NullableText, startAt: Schema.NullOr(Schema.Date) }),
  createdAt: Schema.Date,
  lastChangedAt: Schema.Date,
  customName: Schema.optionalKey(Schema.String),
  deletedAt: Schema.optionalKey(Schema.Date),
})
export type AgendaArtifactSummary = typeof AgendaArtifactSummary.Type

export const AgendaTranscriptTurn = Schema.Struct({ id: Schema.String, speaker: NullableText, text: Schema.String })
export type AgendaTranscriptTurn = typeof AgendaTranscriptTurn.Type

/**
 * Counts each topic as one entry plus its items. With limits of 2 topics and 3 items, for
 * instance, that is 2 * (1 + 3) = 8.
 */
const ENTRIES_MAX = AGENDA_TOPICS_MAX * (1 + AGENDA_ITEMS_MAX)

/**
 * Needs at least one and at most ten pieces of evidence. The outcome is required, but specifics
 * may be null.
 */
const DiscussedEntry = Schema.Struct({
  itemId: UuidText,
  evidence: Schema.Array(Schema.String).check(Schema.isBetweenLength(1, 10)),
  specifics: Schema.NullOr(AgendaLabel),
  outcome: AgendaLabel,
})

/**
 * Checks shape and count only: whether an id belongs to the agenda in question is for the caller
 * to establish.
 */
export const AgendaTrackerAnswer = Schema.Struct({
  focusTopicId: Schema.NullOr(UuidText),
  discussed: listUpTo(ENTRIES_MAX, DiscussedEntry),
})
export type AgendaTrackerAnswer = typeof AgendaTrackerAnswer.Type

export const AgendaPerson = Schema.Struct({ name: NullableText, email: NullableText })
export type AgendaPerson = typeof AgendaPerson.Type

/**
 * host has three states: null leaves open whether the attendee is the host, and differs from
 * false.
 */
export const AgendaAttendee = Schema.Struct({
  displayName: NullableText,
  email: NullableText,
  host: Schema.NullOr(Schema.Boolean),
})
export type AgendaAttendee = typeof AgendaAttendee.Type

/**
 * The participant must have an email, while an attendee's may be null.
 */
export const AgendaCallContext = Schema.Struct({
  participant: Schema.Struct({ displayName: NullableText, email: Schema.String }),
  attendees: Schema.Array(AgendaAttendee),
})
export type AgendaCallContext = typeof AgendaCallContext.Type

export class AgendaEvaluationFailed extends internalError<AgendaEvaluationFailed>()("AgendaEvaluationFailed") {}

export class AgendaScheduleFailed extends Schema.TaggedError<AgendaScheduleFailed>()("AgendaScheduleFailed", {}) {}
