import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { E2EEnvDisabled } from "./seeding.ts"
import { ResetFailed, ResetSummary } from "./state-reset.ts"

/** Served only in environments that are thrown away after a test run. */
export class E2eGroup extends HttpApiGroup.make("e2e")
  .add(
    HttpApiEndpoint.post("resetUserStateE2E", "/e2e/reset-state", {
      success: ResetSummary,
      error: [ResetFailed, E2EEnvDisabled],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
