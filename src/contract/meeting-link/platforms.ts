import type { CallPlatform, MeetingPlatform } from "../meetings/meeting-platform.ts"
import { matchesSuffix, parseHttpUrl } from "../common/url.ts"

export const GOTO_HOSTS = {
  site: "gotomeeting.com",
  shortLink: "gotomeet.me",
  app: "app.goto.com",
  meeting: "meet.goto.com",
} as const

export const MEETING_PLATFORMS: ReadonlyArray<{
  readonly platform: CallPlatform
  readonly suffixes: ReadonlyArray<string>
}> = [
  { platform: "zoom", suffixes: ["zoom.us", "zoom.com"] },
  { platform: "google_meet", suffixes: ["meet.google.com"] },
  { platform: "microsoft_teams", suffixes: ["teams.microsoft.com", "teams.live.com"] },
  { platform: "webex", suffixes: ["webex.com"] },
  { platform: "goto_meeting", suffixes: Object.values(GOTO_HOSTS) },
]

export const MEETING_HOST_SUFFIXES: ReadonlyArray<string> = MEETING_PLATFORMS.flatMap(({ suffixes }) => suffixes)

export const platformForHost = (host: string): MeetingPlatform =>
  MEETING_PLATFORMS.find(({ suffixes }) => suffixes.some((suffix) => matchesSuffix(host, suffix)))?.platform ??
  "unknown"

export const detectMeetingPlatform = (meetingLink: string | null | undefined): MeetingPlatform =>
  platformForHost(parseHttpUrl(meetingLink ?? "")?.hostname ?? "")

const LOCAL_CAPTURE_PLATFORMS: ReadonlySet<MeetingPlatform> = new Set(["zoom", "google_meet", "microsoft_teams"])

/** Whether the desktop app can record the link's call. */
export const isLocalCapturePlatform = (link: string | null): boolean =>
  LOCAL_CAPTURE_PLATFORMS.has(detectMeetingPlatform(link))

export const isMeetingPlatformLink = (link: string | null | undefined): boolean =>
  detectMeetingPlatform(link) !== "unknown"
