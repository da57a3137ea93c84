/*
 * Declares the calls that report a user's steps through onboarding: the pain points they chose,
 * the completion, and their arrival in the getting-started thread. Only the completion returns
 * data; the other two declare no success schema, so they answer without content.
 */
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import {
  GettingStartedLandedInput,
  InvalidPainPoints,
  OnboardingCompletion,
  PainPointsInput,
  PainPointsPersistenceFailed,
} from "./onboarding.ts"

export class OnboardingGroup extends HttpApiGroup.make("onboarding")
  .add(
    HttpApiEndpoint.post("capturePainPoints", "/onboarding/pain-points", {
      payload: PainPointsInput,
      error: [InvalidPainPoints, PainPointsPersistenceFailed],
    }),
    HttpApiEndpoint.post("completeOnboarding", "/onboarding/complete", { success: OnboardingCompletion }),
    HttpApiEndpoint.post("gettingStartedLanded", "/onboarding/getting-started/landed", {
      payload: GettingStartedLandedInput,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
