/*
 * Declares the endpoints that save and read the user's onboarding booking and save their setup
 * path. Both writes use PUT and answer with the resulting record, and `getBooking` returns the
 * booking and the path together, so a client needs one read for both.
 */
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import {
  BookingPersistenceFailed,
  GetBookingResponse,
  InvalidBookingWindow,
  OnboardingBookingWire,
  RecordBookingInput,
  SetSetupPathInput,
  SetupPathWire,
} from "./booking.ts"

/**
 * `.middleware` and `.prefix` apply to the endpoints added before them, so a new endpoint belongs
 * in the `.add` above.
 */
export class HumanLedOnboardingGroup extends HttpApiGroup.make("humanLedOnboarding")
  .add(
    HttpApiEndpoint.put("recordBooking", "/human-led-onboarding/booking", {
      payload: RecordBookingInput,
      success: OnboardingBookingWire,
      error: [InvalidBookingWindow, BookingPersistenceFailed],
    }),
    HttpApiEndpoint.get("getBooking", "/human-led-onboarding/booking", {
      success: GetBookingResponse,
      error: BookingPersistenceFailed,
    }),
    HttpApiEndpoint.put("setSetupPath", "/human-led-onboarding/setup-path", {
      payload: SetSetupPathInput,
      success: SetupPathWire,
      error: BookingPersistenceFailed,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
