import {
  CALENDAR_REQUESTED,
  ERROR_CODE_SHAPE,
  LOGIN_CALLBACK_FAILED,
  UNRECOGNIZED_ERROR_CODE,
} from "#contract/session/desktop-auth.ts"
import type { AuthErrorCorrelation } from "./pending-logins.ts"

/** The path of the login page after a failed sign-in, with what the page needs to offer a retry. */
export const authErrorLoginPath = (
  error: string,
  errorDescription: string | undefined,
  correlation: AuthErrorCorrelation,
): string => {
  const query = new URLSearchParams({
    error: LOGIN_CALLBACK_FAILED,
    code: ERROR_CODE_SHAPE.test(error) ? error : UNRECOGNIZED_ERROR_CODE,
  })
  if (errorDescription !== undefined) query.set("message", errorDescription)
  if (correlation.correlated) {
    const { calendarRequested, provider, returnTo } = correlation.attempt
    query.set("provider", provider)
    if (calendarRequested) query.set("calendar", CALENDAR_REQUESTED)
    if (returnTo !== undefined) query.set("returnTo", returnTo)
  }
  return `/login?${query}`
}
