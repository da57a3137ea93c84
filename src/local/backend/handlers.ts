import { assistantApi } from "./assistant/assistant-api.ts"
import { automationsApi } from "./automations/automations-api.ts"
import { calendarApi } from "./calendar/calendar-api.ts"
import { callsApi } from "./calls/calls-api.ts"
import { chatApi } from "./chat/chat-api.ts"
import { companionApi } from "./companion/companion-api.ts"
import { connectionHandlers } from "./connectors/connection-handlers.ts"
import { organizationHandlers } from "./connectors/organization-handlers.ts"
import { statusHandlers } from "./connectors/status-handlers.ts"
import { toolHandlers } from "./connectors/tool-handlers.ts"
import { contextApi } from "./context/context-api.ts"
import { callResolutionHandlers } from "./desktop/call-resolution-handlers.ts"
import { recordingHandlers } from "./desktop/recording-handlers.ts"
import { reportHandlers } from "./desktop/report-handlers.ts"
import { libraryApi } from "./library/library-api.ts"
import { onboardingApi } from "./onboarding/onboarding-api.ts"
import { accountHandlers } from "./people/account-handlers.ts"
import { sessionHandlers } from "./people/session-handlers.ts"
import { autoJoinHandlers } from "./preferences/auto-join-handlers.ts"
import { overrideHandlers } from "./preferences/override-handlers.ts"
import { settingsHandlers } from "./preferences/settings-handlers.ts"
import type { Served } from "./serving.ts"
import { settingsApi } from "./settings/settings-api.ts"
import { skillsApi } from "./skills/skills-api.ts"
import { teamApi } from "./team/team-api.ts"
import { navHandlers } from "./threads/nav-handlers.ts"
import { practiceCallHandlers } from "./threads/practice-call-handlers.ts"
import { threadHandlers } from "./threads/thread-handlers.ts"
import { workspaceHandlers } from "./threads/workspace-handlers.ts"

/** The handlers of all endpoints whose data is in `World`. */
export const subjectHandlers: ReadonlyArray<Served> = [
  ...sessionHandlers,
  ...accountHandlers,
  navHandlers,
  threadHandlers,
  practiceCallHandlers,
  workspaceHandlers,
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
  ...chatApi,
  ...calendarApi,
  ...callsApi,
  ...skillsApi,
  ...libraryApi,
  ...contextApi,
  ...settingsApi,
  ...assistantApi,
  ...companionApi,
  ...automationsApi,
  ...teamApi,
  ...onboardingApi,
]
