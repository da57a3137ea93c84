import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"

export const SignedInUser = Schema.Struct({
  id: UserId,
  organizationId: OrganizationId,
  email: Schema.String,
  /** The identity service's subject. */
  providerUserId: Schema.String,
  /** Null until the user has finished onboarding. */
  onboardingCompletedAt: NullableText,
})
export type SignedInUser = typeof SignedInUser.Type
