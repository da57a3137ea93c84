/*
 * Defines the records and errors for booking an onboarding call and choosing a setup path. A
 * booking arrives as `RecordBookingInput` and is returned as `OnboardingBookingWire`, which
 * spreads the same fields, so a field added to the input also appears in the answers.
 */
import { Schema } from "effect"
import { defaulted, nullWhenAbsent } from "#contract/common/field-kinds.ts"
import { apiError } from "../common/api-error.ts"

export const BookingSource = Schema.Literals(["scheduler", "manual"])
export type BookingSource = typeof BookingSource.Type

export const SetupPath = Schema.Literals(["expert", "download", "web"])
export type SetupPath = typeof SetupPath.Type

export const RecordBookingInput = Schema.Struct({
  startsAt: Schema.String,
  endsAt: Schema.String,
  joinUrl: Schema.String,
  source: BookingSource,
})
export type RecordBookingInput = typeof RecordBookingInput.Type

export const OnboardingBookingWire = Schema.Struct({
  ...RecordBookingInput.fields,
  cancelUrl: defaulted(Schema.String, ""),
})
export type OnboardingBookingWire = typeof OnboardingBookingWire.Type

/**
 * `booking` is null if there is none. `serverNow` has to be a time that `Date.parse` can read: an
 * offset computed from anything else is NaN, and `bookingPhase` would then stay at "upcoming".
 */
export const GetBookingResponse = Schema.Struct({
  booking: Schema.NullOr(OnboardingBookingWire),
  serverNow: Schema.String,
  setupPath: nullWhenAbsent(SetupPath),
})
export type GetBookingResponse = typeof GetBookingResponse.Type

export const SetupPathWire = Schema.Struct({ setupPath: SetupPath })
export type SetupPathWire = typeof SetupPathWire.Type

/**
 * The same schema as the answer, so a change to one changes both.
 */
export const SetSetupPathInput = SetupPathWire
export type SetSetupPathInput = typeof SetSetupPathInput.Type

export class InvalidBookingWindow extends apiError<InvalidBookingWindow>()("InvalidBookingWindow", 422) {}

export class BookingPersistenceFailed extends apiError<BookingPersistenceFailed>()("BookingPersistenceFailed", 500) {}
