import { isDesktopApp } from "#web/base/client-identity.ts"
import {
  GoogleCalendarImportRelay,
  OutlookCalendarImportRelay,
} from "#web/connectors/calendar/calendar-import-relays.ts"

/** In a browser too, but there only after a sign-in that asked for the calendar. */
export const CalendarImports = () => (
  <>
    <GoogleCalendarImportRelay requireOwed={!isDesktopApp()} />
    <OutlookCalendarImportRelay />
  </>
)
