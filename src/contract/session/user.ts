import { Schema } from "effect"
import { defaulted, nullWhenAbsent } from "../common/field-kinds.ts"
import { OrganizationId, UserId } from "../common/identifiers.ts"

export const User = Schema.Struct({
  id: UserId,
  organizationId: OrganizationId,
  email: Schema.String,
  /** The identity service's id of the user. */
  providerUserId: Schema.String,
  onboardingCompletedAt: Schema.NullOr(Schema.Date),
  removedAt: nullWhenAbsent(Schema.Date),
  name: nullWhenAbsent(Schema.String),
  emailVerified: defaulted(Schema.Boolean, false),
  justProvisioned: defaulted(Schema.Boolean, false),
})
export type User = typeof User.Type

/** The identity as the sign-in returns it. */
export const AuthUser = Schema.Struct({
  providerUserId: Schema.String,
  email: Schema.String,
  emailVerified: Schema.Boolean,
  name: nullWhenAbsent(Schema.String),
})
export type AuthUser = typeof AuthUser.Type
