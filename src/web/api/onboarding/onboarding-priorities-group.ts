import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { PrioritiesRead } from "./priorities.ts"

/** A new user's progress with their first priorities. The web app doesn't call it. */
export class OnboardingPrioritiesGroup extends HttpApiGroup.make("onboardingPriorities")
  .add(HttpApiEndpoint.get("getPriorities", "/onboarding/priorities", { success: PrioritiesRead }))
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
