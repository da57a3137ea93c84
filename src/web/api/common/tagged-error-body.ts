import { Schema } from "effect"
import { HttpApiSchema } from "effect/http-api"

export const TaggedErrorBody = Schema.Struct({ _tag: Schema.String, message: Schema.String })
export type TaggedErrorBody = typeof TaggedErrorBody.Type

const SHARED_TAGS = new Set(["Unauthorized", "AccessEndedRefusal", "UpgradeRequired", "HttpApiDecodeError"])

/**
 * An error of any tag at this status. A server answers an error with the first status whose schema it fits, so those of
 * the same shape that have another status are left out: the ones that all endpoints share, and those in `except`.
 */
export const taggedErrorBodyAt = (status: number, { except = [] }: { except?: ReadonlyArray<string> } = {}) =>
  TaggedErrorBody.check(Schema.makeFilter(({ _tag }) => !SHARED_TAGS.has(_tag) && !except.includes(_tag))).pipe(
    HttpApiSchema.status(status),
  )
