import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import { apiError } from "../common/api-error.ts"
import { Modality } from "../common/modality.ts"

export const UserProfileResponse = Schema.Struct({
  id: UserId,
  organizationId: OrganizationId,
  displayName: Schema.String,
  email: Schema.String,
  company: NullableText,
  role: NullableText,
  avatarUrl: NullableText,
  defaultModality: Modality,
})
export type UserProfileResponse = typeof UserProfileResponse.Type

export const UserProfileUpdate = Schema.Struct({
  displayName: Schema.optionalKey(Schema.String),
  company: Schema.optionalKey(Schema.String),
  role: Schema.optionalKey(Schema.String),
  defaultModality: Schema.optionalKey(Modality),
})
export type UserProfileUpdate = typeof UserProfileUpdate.Type

export class UserNotFound extends apiError<UserNotFound>()("UserNotFound", 404) {}

export class InvalidProfile extends apiError<InvalidProfile>()("InvalidProfile", 422) {}
