import { Schema } from "effect"
import { nullWhenAbsent } from "#contract/common/field-kinds.ts"

export class ApiClientError extends Schema.TaggedError<ApiClientError>()("ApiClientError", {
  message: Schema.String,
  /** Null if no response arrived. */
  status: nullWhenAbsent(Schema.Finite),
  /** The `_tag` of the backend's error body. */
  errorTag: nullWhenAbsent(Schema.String),
}) {}
