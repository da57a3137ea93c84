import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { DesktopSignupAttributionRequest, SignupAttributionResponse } from "./desktop-sign-in.ts"
import { SignedInUser } from "./signed-in-user.ts"

export class UserAuthGroup extends HttpApiGroup.make("userAuth")
  .add(
    HttpApiEndpoint.get("getMe", "/auth/me", { success: SignedInUser }),
    HttpApiEndpoint.post("reportDesktopSignupAttribution", "/auth/desktop/attribution", {
      payload: DesktopSignupAttributionRequest,
      success: SignupAttributionResponse,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
