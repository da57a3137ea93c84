import { calendarHandlers } from "./calendar/calendar-handlers.ts"
import { accountHandlers } from "./people/account-handlers.ts"
import { sessionHandlers } from "./people/session-handlers.ts"
import type { Served } from "./serving.ts"
import { navHandlers } from "./threads/nav-handlers.ts"
import { threadHandlers } from "./threads/thread-handlers.ts"
import { workspaceHandlers } from "./threads/workspace-handlers.ts"

/** Everything that is answered from the world. */
export const subjectHandlers: ReadonlyArray<Served> = [
  ...sessionHandlers,
  ...accountHandlers,
  navHandlers,
  threadHandlers,
  workspaceHandlers,
  calendarHandlers,
]
