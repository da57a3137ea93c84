import { Result, Schema } from "effect"

/** Decodes a JSON value with a schema. Returns the decoded value, or "refused: " and the reason. */
export const readAs = (schema: Schema.Decoder<unknown>, json: unknown): unknown =>
  Result.getOrElse(Schema.decodeUnknownResult(Schema.toCodecJson(schema))(json), ({ message }) => `refused: ${message}`)

export const accepts = (schema: Schema.Decoder<unknown>, json: unknown): boolean =>
  Result.isSuccess(Schema.decodeUnknownResult(Schema.toCodecJson(schema))(json))
