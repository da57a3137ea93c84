import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { MemoryAvailability } from "../memory/memory-provider.ts"

export const HealthStatus = Schema.Struct({
  status: Schema.Literal("ok"),
  memory: MemoryAvailability,
  /** Present if the sign-in for automated tests is enabled. */
  evalBypassEnabled: Schema.optionalKey(Schema.Literal(true)),
})
export type HealthStatus = typeof HealthStatus.Type

/** For the hosting infrastructure: outside the prefix, and without a token. */
export class HealthGroup extends HttpApiGroup.make("health").add(
  HttpApiEndpoint.get("healthCheck", "/health", { success: HealthStatus }),
) {}
