import { Data } from "effect"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { RequestError } from "#web/api/client/failures.ts"
import { taggedErrorMessage } from "#web/base/tagged-error-message.ts"

export interface Done<A> {
  readonly kind: "done"
  readonly value: A
}

export interface Refused {
  readonly kind: "refused"
  /** The text to show to the user. */
  readonly message: string
}

/** "gone": the skill no longer exists for the caller. */
export type SkillWriteOutcome<A> = Done<A> | Refused | { readonly kind: "gone" }

/** Takes null for success, or the refusal's text. */
export type Completion = (refusal: string | null) => void

export const SKILL_WRITE_TIMEOUT_MS = 30_000

export class SkillWriteTimedOut extends Data.TaggedError("SkillWriteTimedOut")<{ readonly message: string }> {}

/** Stops waiting without aborting the request: it may still succeed later, and then refreshes the reads. */
export const withSkillWriteTimeout = <A>(request: Promise<A>): Promise<A> =>
  new Promise((resolve, reject) => {
    const giveUp = () => reject(new SkillWriteTimedOut({ message: "The skill write went unanswered" }))
    const timer = setTimeout(giveUp, SKILL_WRITE_TIMEOUT_MS)
    request.finally(() => clearTimeout(timer)).then(resolve, reject)
  })

/** The errors whose message the backend writes for the user. */
const SKILL_REFUSAL_TAGS = [
  "InsufficientRole",
  "SkillNotFound",
  "SkillNameConflict",
  "SkillReadOnly",
  "DocumentInvalid",
  "InvalidSkillInput",
  "SkillChangedElsewhere",
  "SkillNotDuplicable",
  "ImportInvalid",
  "ImportTooLarge",
]

export const refusalMessageOf = (error: unknown, fallback: string): string => {
  if (error instanceof SkillWriteTimedOut) {
    return "The request didn't finish. It may still have gone through; check before trying again."
  }
  if (error instanceof RequestError && error.reason === "Transport") {
    return `Couldn't reach ${PRODUCT_NAME}. Check your connection and try again.`
  }
  return taggedErrorMessage(error, SKILL_REFUSAL_TAGS) ?? fallback
}
