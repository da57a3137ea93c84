import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { ResetFailed, ResetForbidden, ResetSummary } from "./state-reset.ts"

export class UserStateResetGroup extends HttpApiGroup.make("userStateReset")
  .add(
    HttpApiEndpoint.post("resetState", "/user/reset-state", {
      success: ResetSummary,
      error: [ResetForbidden, ResetFailed],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
