export interface CorpusEntry {
  readonly shape: string
  readonly platform: string
  readonly tag: string
  /** "identity-only" links have a key but aren't acceptable; "keyless" ones name no meeting. */
  readonly acceptance: "acceptable" | "identity-only" | "keyless"
  readonly provenance: "constructed" | "harvested"
  readonly urls: ReadonlyArray<string>
}

const TENANT = "11111111-1111-1111-1111-111111111111"
const ORGANIZER = "22222222-2222-2222-2222-222222222222"
const DEEP_LINK = "33333333-3333-3333-3333-333333333333"
const TOKEN = "a".repeat(32)

/** The samples ship with the app, so links from real invitations have their identifiers replaced by these. */
export const PLACEHOLDER_IDENTIFIER_VALUES: ReadonlyArray<string> = [TENANT, ORGANIZER, DEEP_LINK, TOKEN]

const on = (host: string, ...paths: Array<string>) => paths.map((path) => `https://${host}${path}`)

const entry = (
  shape: string,
  platform: string,
  tag: string,
  acceptance: CorpusEntry["acceptance"],
  ...urls: Array<Array<string>>
): CorpusEntry => ({ shape, platform, tag, acceptance, provenance: "constructed", urls: urls.flat() })

const harvested = (sample: CorpusEntry): CorpusEntry => ({ ...sample, provenance: "harvested" })

const MEET = "meet.google.com"
const TEAMS = "teams.microsoft.com"
const LAUNCH = "/light-meetings/launch"
const CONTEXT = encodeURIComponent(JSON.stringify({ Tid: TENANT, Oid: ORGANIZER }))
const COORDS = btoa(
  JSON.stringify({
    conversationId: "19:meeting_UGxhY2Vob2xkZXJNZWV0aW5n@thread.v2",
    tenantId: TENANT,
    organizerId: ORGANIZER,
    messageId: "0",
  }),
)

/** Every form of link that the grammar must read or reject. */
export const MEETING_URL_CORPUS: ReadonlyArray<CorpusEntry> = [
  entry(
    "zoom-numeric-room",
    "zoom",
    "j",
    "acceptable",
    on("zoom.us", "/j/123456789", "/join/123456789", "/wc/join/123456789", "/wc/123456789/join", "/s/123456789"),
    on("zoom.com", "/j/123456789"),
    on("us02web.zoom.us", "/j/123456789"),
    on("company.zoom.us", "/j/123456789"),
    on("zoom.us", "/j/123-456-789", "/j/12345678901234567890"),
  ),
  entry(
    "zoom-webinar",
    "zoom",
    "w",
    "acceptable",
    on("zoom.us", "/w/123456789"),
    on("us02web.zoom.us", "/w/123456789"),
    on("zoom.us", "/w/123-456-789"),
  ),
  entry(
    "zoom-vanity-personal-room",
    "zoom",
    "my",
    "acceptable",
    on("zoom.us", "/my/username"),
    on("us02web.zoom.us", "/my/username"),
    on("zoom.com", "/my/username"),
    on("zoom.us", "/my/first.last", "/my/first-last", "/my/first_last", "/my/user123"),
  ),
  entry(
    "google-meet-code",
    "google_meet",
    "m",
    "acceptable",
    on(MEET, "/abc-defg-hij", "/abc", "/abc-defg-hij-klm", "/abc123xyz"),
    on(`stream.${MEET}`, "/abc-defg-hij"),
  ),
  entry(
    "google-meet-lookup",
    "google_meet",
    "lookup",
    "identity-only",
    on(MEET, "/lookup/abcdefghij", "/lookup/klmnopqrst"),
  ),
  entry("google-meet-lookup-entry-point", "google_meet", "lookup", "keyless", on(MEET, "/lookup", "/lookup/")),
  entry(
    "teams-conversation-thread",
    "microsoft_teams",
    "meetup-join",
    "acceptable",
    on(
      TEAMS,
      "/l/meetup-join/19:meeting_abc123@thread.v2/0",
      "/l/meetup-join/19%3Ameeting_abc123%40thread.v2/0",
      "/l/meetup-join/19%253Ameeting_abc123%2540thread.v2/0",
    ),
  ),
  harvested(
    entry(
      "teams-anonymous-join",
      "microsoft_teams",
      "meetup-join",
      "acceptable",
      on(
        TEAMS,
        `${LAUNCH}?context=${CONTEXT}&lightExperience=true&anon=true&agent=web&version=25091116019&coords=${COORDS}&deeplinkId=${DEEP_LINK}`,
      ),
    ),
  ),
  entry(
    "teams-anonymous-join-malformed-coords",
    "microsoft_teams",
    "meetup-join",
    "keyless",
    on(
      TEAMS,
      `${LAUNCH}?context=${CONTEXT}`,
      `${LAUNCH}?coords=not-base64!!`,
      `${LAUNCH}?coords=aGVsbG8gd29ybGQ%3D`,
      `${LAUNCH}?coords=${btoa(JSON.stringify({ tenantId: TENANT }))}`,
    ),
  ),
  entry(
    "teams-short-meeting-link",
    "microsoft_teams",
    "meet",
    "acceptable",
    on(TEAMS, "/meet/123456789", "/meet/123456789?p=abc123"),
    on("teams.live.com", "/meet/123456789", "/meet/123456789?p=abc123"),
  ),
  entry(
    "webex-room",
    "webex",
    "r",
    "acceptable",
    on(
      "company.webex.com",
      "/meet/username",
      "/meet/123456789",
      "/meet/user-name",
      "/meet/user_name",
      "/meet/user.name",
      "/join/username",
      "/join/123456",
    ),
    on("meet1234.webex.com", "/meet/pr25544698359"),
  ),
  harvested(
    entry(
      "webex-scheduled-meeting",
      "webex",
      "mtid",
      "acceptable",
      on("company.webex.com", `/company/j.php?MTID=m${TOKEN}`),
    ),
  ),
  entry("webex-scheduled-meeting-without-id", "webex", "mtid", "keyless", on("example.webex.com", "/example/j.php")),
  entry(
    "goto-numeric-room",
    "goto_meeting",
    "join",
    "acceptable",
    on("global.gotomeeting.com", "/join/123456789"),
    on("www.gotomeeting.com", "/join/123456789"),
    on("app.goto.com", "/meeting/123456789"),
    on("meet.goto.com", "/123456789"),
    on("gotomeet.me", "/123456789"),
  ),
  entry(
    "goto-vanity-room",
    "goto_meeting",
    "room",
    "acceptable",
    on("gotomeet.me", "/firstlast"),
    on("meet.goto.com", "/firstlast"),
  ),
  entry(
    "goto-platform-page",
    "goto_meeting",
    "room",
    "keyless",
    on("www.gotomeeting.com", "/features", "/join"),
    on("global.gotomeeting.com", "/pricing"),
    on("app.goto.com", "/home", "/install"),
    on("gotomeet.me", "/download"),
    on("meet.goto.com", "/support"),
  ),
  entry("google-meet-platform-page", "google_meet", "m", "keyless", on(MEET, "/landing", "/about", "/new", "/_meet")),
  entry(
    "zoom-malformed-numeric",
    "zoom",
    "j",
    "keyless",
    on("zoom.us", "/j/-1-2-3-", "/j/---123456789---", "/j/12--34"),
  ),
  entry(
    "teams-conversation-thread-unencoded-context",
    "microsoft_teams",
    "meetup-join",
    "identity-only",
    on(TEAMS, '/l/meetup-join/19%3Ameeting_abc123%40thread.v2/0?context={"Tid":"a","Oid":"b"}'),
  ),
]
