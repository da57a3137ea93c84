/** The `ctaAction` of an action card that asks the user to connect a Google calendar. */
export const CONNECT_GOOGLE_CALENDAR_ACTION = "connect_google_calendar"

export const isConnectGoogleCalendarAction = (ctaAction: string): boolean =>
  ctaAction === CONNECT_GOOGLE_CALENDAR_ACTION
