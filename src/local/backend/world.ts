import { randomUUID } from "node:crypto"
import { Effect, PubSub, Stream } from "effect"
import { OrganizationId, ThreadId, UserId } from "#contract/identifiers.ts"
import type { SessionEvent } from "#contract/session-event.ts"
import type { SignedInUser } from "#web/api/account/signed-in-user.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import type { UserThreadEvent } from "#web/api/threads/thread-events.ts"

export interface Person extends SignedInUser {
  readonly name: string
}

export interface Thread {
  readonly id: ThreadId
  readonly ownerId: UserId
  title: string
  lastMessageAt: string
  unread: boolean
  pinnedAt: string | null
}

type Sent =
  | { readonly to: UserId; readonly stream: "session"; readonly event: SessionEvent }
  | { readonly to: UserId; readonly stream: "threads"; readonly event: UserThreadEvent }

const HALVORN = OrganizationId.make("8d1f6f5e-1f0c-4f64-9b1f-5a3d6d6c0a01")
const MINUTE_MS = 60_000

const person = (name: string, id: string, onboarded = true): Person => {
  const email = `${name.split(" ")[0]!.toLowerCase()}@halvorn.example`
  return {
    id: UserId.make(id),
    organizationId: HALVORN,
    name,
    email,
    providerUserId: `google-oauth2|${id}`,
    onboardingCompletedAt: onboarded ? "2026-03-02T09:00:00.000Z" : null,
  }
}

/** The team that every start of the local backend begins with: a seller, her manager and a colleague's first day. */
export const MARA = person("Mara Whitlock", "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a01")
const TEAM = [
  MARA,
  person("Idris Bell", "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a02"),
  person("Sunniva Roth", "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a03", false),
]

const meeting = (
  now: number,
  title: string,
  startsInMinutes: number,
  lasts: number,
  meetingLink: string | null,
  guest: string,
): CalendarMeeting => ({
  id: `event-${title.toLowerCase().replace(/[^a-z]+/g, "-")}`,
  title,
  startTime: new Date(now + startsInMinutes * MINUTE_MS).toISOString(),
  endTime: new Date(now + (startsInMinutes + lasts) * MINUTE_MS).toISOString(),
  meetingLink,
  participants: [
    { email: MARA.email, name: MARA.name, responseStatus: "accepted", self: true },
    { email: guest, name: null, responseStatus: "accepted" },
  ],
  location: null,
  description: null,
  isAllDay: false,
  seriesId: title.startsWith("Weekly") ? "series-weekly-pipeline" : null,
})

const DAY = 24 * 60

const calendar = (now: number): Array<CalendarMeeting> => [
  meeting(
    now,
    "Vessim Freight: pilot review",
    -10,
    40,
    "https://zoom.us/j/95512345678?pwd=c2FtcGxl",
    "ada@vessim.example",
  ),
  meeting(
    now,
    "Ostrel Health: security questions",
    25,
    30,
    "https://meet.google.com/abc-defg-hij",
    "ben@ostrel.example",
  ),
  meeting(now, "Pellowby Foods: renewal", 150, 45, "https://zoom.us/j/95587654321", "ines@pellowby.example"),
  meeting(now, "Weekly pipeline review", 300, 30, "https://meet.google.com/wkl-ypip-rev", "idris@halvorn.example"),
  meeting(now, "Tindral: first call", DAY + 60, 30, "https://zoom.us/j/95500011122", "jonas@tindral.example"),
]

const threads = (now: number): Array<Thread> =>
  (
    [
      ["Vessim Freight: pilot", 40, false, true],
      ["Q1 pipeline review", 900, false, true],
      ["Prep for security call", 5, true, false],
      ["Pellowby renewal terms", 60, false, false],
      ["Follow-up to Tindral after the site visit", 120, true, false],
      ["Pricing objections this month", 1500, false, false],
    ] as const
  ).map(([title, minutesAgo, unread, pinned]) => ({
    id: ThreadId.make(randomUUID()),
    ownerId: MARA.id,
    title,
    lastMessageAt: new Date(now - minutesAgo * MINUTE_MS).toISOString(),
    unread,
    pinnedAt: pinned ? new Date(now - DAY * MINUTE_MS).toISOString() : null,
  }))

/** All that the backend knows. It lives as long as the process; a write shows in the next read and in the streams. */
export const makeWorld = (now: () => number) => {
  const sent = Effect.runSync(PubSub.unbounded<Sent>())
  const eventsTo = <S extends Sent["stream"]>(userId: UserId, stream: S) =>
    Stream.fromPubSub(sent).pipe(
      Stream.filter(
        (message): message is Extract<Sent, { stream: S }> => message.to === userId && message.stream === stream,
      ),
      Stream.map(({ event }) => event as Extract<Sent, { stream: S }>["event"]),
    )
  return {
    now,
    people: new Map(TEAM.map((member) => [member.id, member])),
    meetings: calendar(now()),
    threads: threads(now()),
    send: (message: Sent) => PubSub.publish(sent, message),
    eventsTo,
  }
}
export type World = ReturnType<typeof makeWorld>
