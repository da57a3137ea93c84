import type { MeetingContext } from "#contract/capture/capture-session.ts"
import type { DetectedMeeting } from "#contract/meetings/detected-meeting.ts"
import type { StartPlan } from "./start-core.ts"

/** What the orchestrator remembers about the detected call that it records. */
export interface CapturedCall {
  readonly kind: "detected_call"
  /** Its key in the call book. Null if the call ended before its recording began. */
  readonly key: number | null
  /** Also for the rest of the call, after a pause or an interruption. */
  readonly plan: StartPlan
  readonly sdkLink: string | null
  readonly zoomLink: string | null
  readonly recallWindowId: string | null
}

/** Prefers the invite link that was read from Zoom, because the SDK only infers its link. */
export const identityLink = ({ sdkLink, zoomLink }: Pick<CapturedCall, "sdkLink" | "zoomLink">): string | null =>
  zoomLink ?? sdkLink

export type DetectedPlatform = "zoom" | "google_meet" | "teams" | "unknown"

const SDK_PLATFORMS: ReadonlyMap<string, DetectedPlatform> = new Map([
  ["zoom", "zoom"],
  ["google-meet", "google_meet"],
  ["teams", "teams"],
  ["microsoft-teams", "teams"],
])

/** The backend's names for the platforms. */
export const CALL_PLATFORMS = {
  zoom: "zoom",
  google_meet: "google_meet",
  teams: "microsoft_teams",
  unknown: null,
} as const satisfies Record<DetectedPlatform, string | null>

const platformFromLink = (meetingLink: string | null): DetectedPlatform => {
  const link = meetingLink?.toLowerCase() ?? ""
  if (link.includes("zoom")) return "zoom"
  if (link.includes("meet.google")) return "google_meet"
  return link.includes("teams.microsoft") || link.includes("teams.live") ? "teams" : "unknown"
}

export const platformFor = ({ meetingLink, platform }: DetectedMeeting): DetectedPlatform =>
  SDK_PLATFORMS.get(platform?.toLowerCase() ?? "") ?? platformFromLink(meetingLink)

export const namesUnknownPlatform = ({ platform }: DetectedMeeting): boolean =>
  platform !== null && !SDK_PLATFORMS.has(platform.toLowerCase())

export const meetingContextFrom = (meeting: DetectedMeeting, zoomLink: string | null): MeetingContext | null =>
  meeting.source === "mic_activity"
    ? null
    : { calendarEventId: null, meetingLink: zoomLink ?? meeting.meetingLink, title: meeting.title }

export const resolveIsImpromptu = ({ source }: DetectedMeeting, matched: boolean): boolean =>
  source === "mic_activity" || (source === "app_call" && !matched)
