/*
 * Declares the backend's forms of a user profile and of its updates, derived from the account
 * module's response and request.
 */
import { Schema, Struct } from "effect"
import { nullWhenAbsent } from "#contract/common/field-kinds.ts"
import { UserId } from "#contract/common/identifiers.ts"
import { UserProfileResponse, UserProfileUpdate } from "../../account/user-profile.ts"

/**
 * `email` is removed from the response fields, and `painPoints` is redeclared after the spread so
 * that this version wins.
 */
export const UserProfile = Schema.Struct({
  ...Struct.omit(UserProfileResponse.fields, ["email"]),
  painPoints: nullWhenAbsent(Schema.Array(Schema.String)),
})
export type UserProfile = typeof UserProfile.Type

export const UserDisplayName = Schema.Struct({ userId: UserId, displayName: Schema.String })
export type UserDisplayName = typeof UserDisplayName.Type

export const ProfileUpdates = Schema.Struct({
  ...UserProfileUpdate.fields,
  painPoints: Schema.optionalKey(Schema.Array(Schema.String)),
})
export type ProfileUpdates = typeof ProfileUpdates.Type
