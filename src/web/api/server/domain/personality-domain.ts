/*
 * Joins the shared personality dimensions with an owner and timestamps to form the stored
 * settings. Updates reuse the shared update schema as it is, so a change to that schema changes
 * both.
 */
import { Schema } from "effect"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import { PersonalityDimensions, PersonalityDimensionsUpdate } from "../../personality/personality.ts"

// The backend's own records of the personality. No endpoint carries them.

export const PersonalitySettings = Schema.Struct({
  id: Schema.String,
  userId: UserId,
  organizationId: OrganizationId,
  ...PersonalityDimensions.fields,
  createdAt: Schema.Date,
  updatedAt: Schema.Date,
})
export type PersonalitySettings = typeof PersonalitySettings.Type

export const PersonalityUpdates = PersonalityDimensionsUpdate
export type PersonalityUpdates = typeof PersonalityUpdates.Type
