import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { InvalidProfile, UserNotFound, UserProfileResponse, UserProfileUpdate } from "./user-profile.ts"

export class UserSettingsGroup extends HttpApiGroup.make("userSettings")
  .add(
    HttpApiEndpoint.get("getUserProfile", "/user/profile", { success: UserProfileResponse, error: UserNotFound }),
    HttpApiEndpoint.put("updateUserProfile", "/user/profile", {
      payload: UserProfileUpdate,
      success: UserProfileResponse,
      error: [UserNotFound, InvalidProfile],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
