import type { CallWindow } from "./recall-meeting-detector.ts"

export type DetectedPlatform = "zoom" | "google_meet" | "teams" | "unknown"

type Shown = Pick<CallWindow, "link" | "platform">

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

export const platformOf = ({ link, platform }: Shown): DetectedPlatform =>
  SDK_PLATFORMS.get(platform?.toLowerCase() ?? "") ?? platformFromLink(link)

export const namesUnknownPlatform = ({ platform }: Shown): boolean =>
  platform !== null && !SDK_PLATFORMS.has(platform.toLowerCase())
