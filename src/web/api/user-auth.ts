import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX, Authorization, OrganizationId, UserId } from "./authorization.ts"

export const SignedInUser = Schema.Struct({
  id: UserId,
  organizationId: OrganizationId,
  email: Schema.String,
  providerUserId: Schema.String,
  /** Null until the user has finished onboarding. */
  onboardingCompletedAt: Schema.NullOr(Schema.String),
})
export type SignedInUser = typeof SignedInUser.Type

export class UserAuthGroup extends HttpApiGroup.make("userAuth")
  .add(HttpApiEndpoint.get("getMe", "/auth/me", { success: SignedInUser }))
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
