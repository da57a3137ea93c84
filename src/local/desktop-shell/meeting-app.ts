import { type CallScript, conversationAt, TEAMS_MEETING } from "#local/recording-sdk/call-script.ts"
import { describeCalls, performCallCommand } from "./calls.ts"

const PLATFORM_BY_HOST: Readonly<Record<string, CallScript["window"]["platform"]>> = {
  "zoom.us": "zoom",
  "meet.google.com": "google-meet",
  "teams.microsoft.com": "teams",
}

let lastWindow = 0

/** The simulated call for a meeting link. */
export const callBehind = (url: string): CallScript | undefined => {
  const platform = PLATFORM_BY_HOST[URL.parse(url)?.hostname ?? ""]
  const title = url === TEAMS_MEETING.meetingLink ? TEAMS_MEETING.title : "Meeting"
  const window = platform && { id: `window-joined-${++lastWindow}`, title, url, platform }
  return window && { ...conversationAt(url), window, joinScreenMs: platform === "teams" ? 5000 : 0 }
}

/** Ends the current call before the new one starts, because a user can be in only one. */
export const joinCall = (script: CallScript): void => {
  for (const windowId of describeCalls().underWay) performCallCommand({ do: "end-call", windowId })
  performCallCommand({ do: "start-call", script })
}
