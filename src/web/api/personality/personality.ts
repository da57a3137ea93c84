/*
 * Defines the assistant's personality settings as branded steps from 1 to 3, and a partial form of
 * them for updates.
 */
import { Schema, Struct } from "effect"
import { wholeNumberBetween } from "../common/fields.ts"

export const PersonalityStep = wholeNumberBetween(1, 3).pipe(Schema.brand("PersonalityStep"))
export type PersonalityStep = typeof PersonalityStep.Type

export const DEFAULT_PERSONALITY_STEP = PersonalityStep.make(2)

/** The assistant's tone and style. */
export const PersonalityDimensions = Schema.Struct({
  communicationStyle: PersonalityStep,
  initiative: PersonalityStep,
  assertiveness: PersonalityStep,
  informationDepth: PersonalityStep,
})
export type PersonalityDimensions = typeof PersonalityDimensions.Type

/**
 * A key may be absent but not present as undefined, so { initiative: 3 } decodes and names one
 * change.
 */
export const PersonalityDimensionsUpdate = PersonalityDimensions.mapFields(Struct.map(Schema.optionalKey))
export type PersonalityDimensionsUpdate = typeof PersonalityDimensionsUpdate.Type
