import { calendarHandlers } from "./calendar/calendar-handlers.ts"
import { calendarImportHandlers } from "./calendar/calendar-import-handlers.ts"
import { connectionStatusHandlers } from "./calendar/connection-status-handlers.ts"
import { botHandlers } from "./calls/bot-handlers.ts"
import { liveCallHandlers } from "./calls/live-call-handlers.ts"
import { connectionHandlers } from "./connectors/connection-handlers.ts"
import { organizationHandlers } from "./connectors/organization-handlers.ts"
import { statusHandlers } from "./connectors/status-handlers.ts"
import { toolHandlers } from "./connectors/tool-handlers.ts"
import { callResolutionHandlers } from "./desktop/call-resolution-handlers.ts"
import { recordingHandlers } from "./desktop/recording-handlers.ts"
import { reportHandlers } from "./desktop/report-handlers.ts"
import { accountHandlers } from "./people/account-handlers.ts"
import { sessionHandlers } from "./people/session-handlers.ts"
import { autoJoinHandlers } from "./preferences/auto-join-handlers.ts"
import { overrideHandlers } from "./preferences/override-handlers.ts"
import { settingsHandlers } from "./preferences/settings-handlers.ts"
import type { Served } from "./serving.ts"
import { navHandlers } from "./threads/nav-handlers.ts"
import { practiceCallHandlers } from "./threads/practice-call-handlers.ts"
import { threadHandlers } from "./threads/thread-handlers.ts"
import { workspaceHandlers } from "./threads/workspace-handlers.ts"

/** Everything that is answered from the world. */
export const subjectHandlers: ReadonlyArray<Served> = [
  ...sessionHandlers,
  ...accountHandlers,
  navHandlers,
  threadHandlers,
  practiceCallHandlers,
  workspaceHandlers,
  calendarHandlers,
  ...connectionStatusHandlers,
  ...calendarImportHandlers,
  statusHandlers,
  connectionHandlers,
  ...organizationHandlers,
  toolHandlers,
  settingsHandlers,
  overrideHandlers,
  autoJoinHandlers,
  callResolutionHandlers,
  recordingHandlers,
  reportHandlers,
  botHandlers,
  ...liveCallHandlers,
]
