import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"

export class AgendaNotFound extends apiError<AgendaNotFound>()("AgendaNotFound", 404) {}

export class AgendaUnavailable extends apiError<AgendaUnavailable>()("AgendaUnavailable", 503) {}

export class AgendaConflict extends Schema.TaggedError<AgendaConflict>()(
  "AgendaConflict",
  { message: Schema.String, reason: Schema.Literals(["stale_revision", "write_race", "operation_reused"]) },
  { httpApiStatus: 409 },
) {}

export class AgendaLocked extends Schema.TaggedError<AgendaLocked>()(
  "AgendaLocked",
  { message: Schema.String, reason: Schema.Literals(["finishing", "call_ended"]) },
  { httpApiStatus: 409 },
) {}

export class AgendaEnded extends apiError<AgendaEnded>()("AgendaEnded", 409) {}

export class InvalidAgenda extends apiError<InvalidAgenda>()("InvalidAgenda", 422) {}

export const AgendaTitleViolation = Schema.Struct({
  position: Schema.String,
  preview: Schema.String,
  length: Schema.Int,
  cap: Schema.Int,
  words: Schema.String,
  /** The title belongs to an entry that is already stored, so it may be a faulty copy rather than a renaming. */
  storedId: Schema.Boolean,
})
export type AgendaTitleViolation = typeof AgendaTitleViolation.Type

const describeViolation = ({ cap, length, position, preview, storedId, words }: AgendaTitleViolation): string => {
  const title = `${position} title "${preview}…"`
  const excess = `is ${length} characters; the cap is ${cap}.`
  return storedId
    ? `${title} differs from the stored title and ${excess} Resend the stored title unchanged with its id to keep it, or, if you meant to rename it, rewrite it as a ${words} word label.`
    : `${title} ${excess} Rewrite it as a ${words} word label.`
}

/** The message is for the assistant, which reads it and retries. */
export class AgendaTitleTooLong extends Schema.TaggedError<AgendaTitleTooLong>()(
  "AgendaTitleTooLong",
  { violations: Schema.Array(AgendaTitleViolation) },
  { httpApiStatus: 422 },
) {
  override get message(): string {
    return this.violations.map(describeViolation).join(" ")
  }
}
