import { Schema } from "effect"
import { HttpApiSchema } from "effect/http-api"

export const TaggedErrorBody = Schema.Struct({ _tag: Schema.String, message: Schema.String })
export type TaggedErrorBody = typeof TaggedErrorBody.Type

const SHARED_TAGS = new Set(["Unauthorized", "AccessEndedRefusal", "UpgradeRequired", "HttpApiDecodeError"])

/**
 * An error of any tag at this status. The errors that all endpoints share have the same shape and are left out: a server
 * would otherwise answer them with this status in place of their own.
 */
export const taggedErrorBodyAt = (status: number) =>
  TaggedErrorBody.check(Schema.makeFilter(({ _tag }) => !SHARED_TAGS.has(_tag))).pipe(HttpApiSchema.status(status))
