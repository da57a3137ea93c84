/*
 * Describes, as one table, which part of a meeting link holds the identifier for each platform's
 * kinds of meeting. Each row ties a platform and tag to an identifier space and to the sources
 * where the identifier may stand, and a source can be limited to certain hosts. The lookups at the
 * end filter that table by platform and then by tag, keeping the order of its rows.
 */
import type { CallPlatform } from "../meetings/meeting-platform.ts"
import { GOTO_HOSTS } from "./platforms.ts"

/**
 * Where a link contains the identifier. Patterns are matched against the path in lower case, without trailing slashes.
 */
export type IdentifierSource = { readonly hosts?: ReadonlyArray<string> } & (
  | { readonly from: "path" | "host-and-path"; readonly pattern: RegExp }
  | { readonly from: "query"; readonly parameter: string; readonly under: RegExp }
  | { readonly from: "coords"; readonly under: RegExp }
)

export type IdSpace = "numeric" | "opaque"

/** One kind of meeting of a platform. Equal identifiers under two tags are two meetings. */
export interface MeetingTag {
  readonly platform: CallPlatform
  readonly tag: string
  readonly idSpace: IdSpace
  readonly sources: ReadonlyArray<IdentifierSource>
  /**
   * Paths that fit a source's pattern without naming a meeting: /pricing has the same
   * single-segment shape as /abc-defg-hij.
   */
  readonly notMeetings?: ReadonlyArray<RegExp>
  /** The link identifies the meeting, but a bot can't join by it. */
  readonly acceptance?: "identity-only"
}

/**
 * Without hosts the key is left out altogether, since spreading false adds nothing; an empty list
 * is never stored.
 */
const path = (pattern: RegExp, ...hosts: Array<string>): IdentifierSource => ({
  from: "path",
  pattern,
  ...(hosts.length > 0 && { hosts }),
})

const ONE_SEGMENT = /^\/([^/]+)$/
/**
 * Shared by the join and room tags, so a path such as /123456789 fits a source of both. Those rows
 * differ in their identifier space and excluded pages.
 */
const GOTO_ROOM = path(ONE_SEGMENT, GOTO_HOSTS.meeting, GOTO_HOSTS.shortLink)

export const MEETING_TAGS: ReadonlyArray<MeetingTag> = [
  {
    platform: "zoom",
    tag: "j",
    idSpace: "numeric",
    sources: [
      path(/^\/j\/([^/]+)/),
      path(/^\/join\/([^/]+)/),
      path(/^\/wc\/join\/([^/]+)/),
      path(/^\/s\/([^/]+)/),
      path(/^\/wc\/([^/]+)\/join/),
    ],
  },
  { platform: "zoom", tag: "w", idSpace: "numeric", sources: [path(/^\/w\/([^/]+)/)] },
  { platform: "zoom", tag: "my", idSpace: "opaque", sources: [path(/^\/my\/([^/]+)/)] },
  {
    platform: "google_meet",
    tag: "lookup",
    idSpace: "opaque",
    sources: [path(/^\/lookup\/(.+)$/)],
    acceptance: "identity-only",
  },
  {
    platform: "google_meet",
    tag: "m",
    idSpace: "opaque",
    sources: [path(ONE_SEGMENT)],
    notMeetings: [
      /^\/lookup\/?$/,
      /^\/(?:about|download|downloads|pricing|support|new|landing|privacy|terms|help|_meet)$/,
    ],
  },
  {
    platform: "microsoft_teams",
    tag: "meetup-join",
    idSpace: "opaque",
    sources: [path(/\/meetup-join\/([^/]+)/), { from: "coords", under: /^\/light-meetings\/launch$/ }],
  },
  { platform: "microsoft_teams", tag: "meet", idSpace: "numeric", sources: [path(/^\/meet\/([^/]+)$/)] },
  {
    platform: "webex",
    tag: "mtid",
    idSpace: "opaque",
    sources: [{ from: "query", parameter: "MTID", under: /\/j\.php$/ }],
  },
  // A room name is unique only within its Webex site, so the host is part of the identifier.
  {
    platform: "webex",
    tag: "r",
    idSpace: "opaque",
    sources: [{ from: "host-and-path", pattern: /^\/(?:meet|join)\/[^/]+$/ }],
  },
  {
    platform: "goto_meeting",
    tag: "join",
    idSpace: "numeric",
    sources: [path(/^\/join\/([^/]+)$/, GOTO_HOSTS.site), path(/^\/meeting\/([^/]+)$/, GOTO_HOSTS.app), GOTO_ROOM],
  },
  {
    platform: "goto_meeting",
    tag: "room",
    idSpace: "opaque",
    sources: [GOTO_ROOM],
    notMeetings: [/^\/(?:about|download|install|features|pricing|support|help|terms|privacy)$/],
  },
]

export const tagsFor = (platform: string): ReadonlyArray<MeetingTag> =>
  MEETING_TAGS.filter((row) => row.platform === platform)

/**
 * The first row wins, so a tag must stay unique within its platform. An unknown platform gives an
 * empty list and therefore null.
 */
export const tagDefinition = (platform: string, tag: string): MeetingTag | null =>
  tagsFor(platform).find((row) => row.tag === tag) ?? null
