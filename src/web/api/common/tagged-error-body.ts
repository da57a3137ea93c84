import { Schema } from "effect"
import { HttpApiSchema } from "effect/http-api"

export const TaggedErrorBody = Schema.Struct({ _tag: Schema.String, message: Schema.String })
export type TaggedErrorBody = typeof TaggedErrorBody.Type

const SHARED_TAGS = new Set(["Unauthorized", "AccessEndedRefusal", "UpgradeRequired", "HttpApiDecodeError"])

/**
 * An error with any tag and this status. A server responds to an error with the first status whose schema matches, so
 * errors of the same shape with another status are excluded: those that all endpoints share, and those in `except`.
 */
export const taggedErrorBodyAt = (status: number, { except = [] }: { except?: ReadonlyArray<string> } = {}) =>
  TaggedErrorBody.check(Schema.makeFilter(({ _tag }) => !SHARED_TAGS.has(_tag) && !except.includes(_tag))).pipe(
    HttpApiSchema.status(status),
  )
