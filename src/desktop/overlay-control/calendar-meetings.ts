import { Effect } from "effect"
import type { TimeRange } from "../shell/backend/api-bodies.ts"
import type { ApiClient } from "../shell/backend/api-client.ts"

/** An account without a calendar has no meetings. That isn't a failure, after which the last known ones would count. */
export const readCalendarMeetings = (api: Pick<ApiClient, "getCalendarMeetings">, range: TimeRange) =>
  Effect.catchIf(
    api.getCalendarMeetings(range),
    ({ errorTag }) => errorTag === "CalendarNotConnected",
    () => Effect.succeed({ meetings: [] }),
  )
