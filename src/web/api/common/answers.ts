import { Schema } from "effect"
import { HttpApiSchema } from "effect/http-api"

export const OkResponse = Schema.Struct({ ok: Schema.Boolean })
export type OkResponse = typeof OkResponse.Type

/** Status 200 with the body `{}`. */
export const EmptyResponse = Schema.Struct({})
export type EmptyResponse = typeof EmptyResponse.Type

/**
 * Status 200 without a body. An endpoint that declares no success type responds with 204, and its clients refuse a 200.
 */
export const EmptyOk = HttpApiSchema.Empty(200)

export const created = <Answer extends Schema.Top>(answer: Answer) => answer.pipe(HttpApiSchema.status(201))
