import { HttpApi } from "effect/http-api"
import { CalendarGroup } from "#web/api/calendar.ts"
import { DesktopAuthStartGroup } from "#web/api/desktop-auth-start.ts"
import { DictationGroup } from "#web/api/dictation.ts"
import { HealthGroup } from "#web/api/health.ts"
import { SessionEventsGroup } from "#web/api/session-events.ts"
import { ThreadNavGroup, ThreadsGroup } from "#web/api/thread-nav.ts"
import { UserAuthGroup } from "#web/api/user-auth.ts"

/** Everything that the backend declares, in one piece. Only a server needs that: a page loads the groups that it uses. */
export class OrvoApi extends HttpApi.make("orvo")
  .add(HealthGroup)
  .add(UserAuthGroup)
  .add(DesktopAuthStartGroup)
  .add(SessionEventsGroup)
  .add(ThreadNavGroup)
  .add(ThreadsGroup)
  .add(CalendarGroup)
  .add(DictationGroup) {}
