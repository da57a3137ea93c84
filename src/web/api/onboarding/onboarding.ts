/*
 * Defines the payloads, the answer and the errors of the onboarding steps, from the choice of pain
 * points to the arrival in the getting-started thread.
 */
import { Schema } from "effect"
import { NullableText, nullWhenAbsent } from "#contract/common/field-kinds.ts"
import { apiError } from "../common/api-error.ts"

/**
 * Clients send these exact texts, so renaming one makes requests with the old name fail.
 */
export const PainPoint = Schema.Literals([
  "self_when_call_goes_sideways",
  "stumped_on_technical_questions",
  "miss_key_details",
  "post_call_followups",
  "underprepared_for_calls",
  "deal_context_across_accounts",
])
export type PainPoint = typeof PainPoint.Type

/** Not sent if the user has chosen nothing. */
export const PainPointsInput = Schema.Struct({ painPoints: Schema.Array(PainPoint).check(Schema.isNonEmpty()) })
export type PainPointsInput = typeof PainPointsInput.Type

/**
 * Either field can be null, so a caller must handle a completion that has no thread to open.
 */
export const OnboardingCompletion = Schema.Struct({
  onboardingCompletedAt: NullableText,
  gettingStartedThreadId: nullWhenAbsent(Schema.String),
})
export type OnboardingCompletion = typeof OnboardingCompletion.Type

/**
 * Both fields are required, and a surface other than these two is refused.
 */
export const GettingStartedLandedInput = Schema.Struct({
  threadId: Schema.String,
  surface: Schema.Literals(["desktop", "web"]),
})
export type GettingStartedLandedInput = typeof GettingStartedLandedInput.Type

export class InvalidPainPoints extends apiError<InvalidPainPoints>()("InvalidPainPoints", 422) {}

export class PainPointsPersistenceFailed extends apiError<PainPointsPersistenceFailed>()(
  "PainPointsPersistenceFailed",
  500,
) {}
