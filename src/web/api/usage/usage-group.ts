import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup, HttpApiSchema } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { InvalidUsagePeriod, UsagePeriodQuery, UsageQueryFailed, UsageStatsView } from "./usage.ts"

const overPeriod = { query: UsagePeriodQuery, error: [UsageQueryFailed, InvalidUsagePeriod] } as const

export class UsageGroup extends HttpApiGroup.make("usage")
  .add(
    HttpApiEndpoint.get("getUserUsage", "/usage", { ...overPeriod, success: UsageStatsView }),
    HttpApiEndpoint.get("exportUsage", "/usage/export", {
      ...overPeriod,
      success: Schema.String.pipe(HttpApiSchema.asText({ contentType: "text/csv" })),
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
