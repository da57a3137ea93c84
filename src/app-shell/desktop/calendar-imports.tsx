import { isDesktopApp } from "#web/base/client-identity.ts"
import {
  GoogleCalendarImportRelay,
  OutlookCalendarImportRelay,
} from "#web/connectors/calendar/calendar-import-relays.ts"

/** Also mounted in a browser, but it only has an import to do there after a sign-in that asked for the calendar. */
export const CalendarImports = () => (
  <>
    <GoogleCalendarImportRelay requireOwed={!isDesktopApp()} />
    <OutlookCalendarImportRelay />
  </>
)
