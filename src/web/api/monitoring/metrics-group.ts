import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup, HttpApiSchema } from "effect/http-api"
import { UsageQueryFailed } from "../usage/usage.ts"

/** For the hosting infrastructure: outside the prefix, and without a token. */
export class MetricsGroup extends HttpApiGroup.make("metrics").add(
  HttpApiEndpoint.get("prometheusMetrics", "/metrics", {
    success: Schema.String.pipe(HttpApiSchema.asText()),
    error: UsageQueryFailed,
  }),
) {}
