import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Unauthorized } from "../common/authorization.ts"
import { E2EEnvDisabled, SeedUserInvalidEmail, SeedUserRequest, SeedUserResponse } from "./seeding.ts"

/** The user to be created has no token yet, so the backend authorises the caller in another way. */
export class E2eSeedGroup extends HttpApiGroup.make("e2eSeed")
  .add(
    HttpApiEndpoint.post("seedUserE2E", "/e2e/seed-user", {
      payload: SeedUserRequest,
      success: SeedUserResponse,
      error: [Unauthorized, E2EEnvDisabled, SeedUserInvalidEmail],
    }),
  )
  .prefix(API_V1_PREFIX) {}
