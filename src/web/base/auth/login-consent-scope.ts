import { GOOGLE_CALENDAR_SCOPE, MICROSOFT_CALENDAR_SCOPE } from "#contract/session/desktop-auth.ts"

interface LoginCalendarRequest {
  readonly scope: string
  readonly authorizeParams: Readonly<Record<string, string>>
}

/** Google hands out a refresh token only offline and only from a consent screen. */
export const GOOGLE_LOGIN_CALENDAR_REQUEST: LoginCalendarRequest = {
  scope: `${GOOGLE_CALENDAR_SCOPE} openid email profile`,
  authorizeParams: { access_type: "offline", prompt: "consent" },
}

export const MICROSOFT_LOGIN_CALENDAR_REQUEST: LoginCalendarRequest = {
  scope: `${MICROSOFT_CALENDAR_SCOPE} offline_access`,
  authorizeParams: {},
}

/** What a browser sign-in adds so that the same consent screen also grants the calendar. */
export const LOGIN_CONSENT_SCOPE = {
  google: GOOGLE_LOGIN_CALENDAR_REQUEST,
  microsoft: MICROSOFT_LOGIN_CALENDAR_REQUEST,
}
