import { Data } from "effect"

export type DictationFailure = "permission" | "unavailable"

export class DictationFailed extends Data.TaggedError("DictationFailed")<{
  readonly failure: DictationFailure
  /** For the log. */
  readonly reason: string
}> {}

export const unavailable = (reason: string): DictationFailed => new DictationFailed({ failure: "unavailable", reason })
