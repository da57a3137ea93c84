import { Schema } from "effect"
import { HttpApiMiddleware } from "effect/http-api"
import { defaulted } from "#contract/common/field-kinds.ts"

/** The backend refused the request's path, query or body. */
export class HttpApiDecodeError extends Schema.TaggedError<HttpApiDecodeError>()(
  "HttpApiDecodeError",
  {
    message: defaulted(Schema.String, ""),
    issues: defaulted(
      Schema.Array(
        Schema.Struct({ path: Schema.Array(Schema.Union([Schema.String, Schema.Finite])), message: Schema.String }),
      ),
      [],
    ),
  },
  { httpApiStatus: 400 },
) {}

/** Applies to every endpoint. The clients and the server add it themselves, so no group declares it. */
export class InputCheck extends HttpApiMiddleware.Service<InputCheck>()("orvo/api/InputCheck", {
  error: HttpApiDecodeError,
}) {}
