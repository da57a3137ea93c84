import { randomUUID } from "node:crypto"
import type { UserId } from "#contract/common/identifiers.ts"
import type { CalendarMeeting, CalendarParticipant } from "#web/api/calendar/calendar-meeting.ts"
import type { CalendarProvider } from "#web/api/calendar/calendar-provider.ts"
import type { StoreDeps } from "../events.ts"
import { removeFrom } from "../ownership.ts"
import type { Person } from "../people/people-store.ts"
import { isoTime, MINUTE_MS } from "../time.ts"
import { makeGoogleFlowStore } from "./google-flow-store.ts"
import { makeOutlookAttemptStore } from "./outlook-attempt-store.ts"

export interface NewMeeting extends Partial<CalendarMeeting> {
  readonly title: string
  /** Relative to now; negative for a meeting that has begun. */
  readonly startsInMinutes: number
  readonly lastsMinutes?: number
  /** E-mail addresses of people who have accepted, beside the host. */
  readonly guests?: ReadonlyArray<string>
}

const attends = ({ participants }: CalendarMeeting, { email }: Person) =>
  participants.some((participant) => participant.email === email)

const asSeenBy = ({ email }: Person, meeting: CalendarMeeting): CalendarMeeting => {
  const marked = (participant: CalendarParticipant) =>
    participant.email === email ? { ...participant, self: true } : participant
  return { ...meeting, participants: meeting.participants.map(marked) }
}

/** One list for everybody: a person's calendar holds the meetings that name their e-mail address. */
export const makeCalendarStore = (deps: StoreDeps, people: ReadonlyMap<UserId, Person>) => {
  const { now, publish } = deps
  const meetings: Array<CalendarMeeting> = []

  const tellPeopleOf = (meeting: CalendarMeeting) => {
    const timestamp = isoTime(now())
    for (const { id: userId } of [...people.values()].filter((person) => attends(meeting, person))) {
      const event = { _tag: "calendar_changed", userId, emittedAt: timestamp, timestamp } as const
      publish({ to: userId, stream: "session", event })
    }
  }
  const participantAt = (email: string) => {
    const name = [...people.values()].find((person) => person.email === email)?.name ?? null
    return { email, name, responseStatus: "accepted" as const }
  }

  return {
    meetings,
    /** By user. A user without an entry has connected no calendar. */
    providers: new Map<UserId, CalendarProvider>(),
    googleFlows: makeGoogleFlowStore(deps),
    outlookAttempts: makeOutlookAttemptStore(deps),

    /** Sorted by start time. */
    meetingsOf: (person: Person): ReadonlyArray<CalendarMeeting> =>
      meetings
        .filter((meeting) => attends(meeting, person))
        .map((meeting) => asSeenBy(person, meeting))
        .toSorted((one, other) => Date.parse(one.startTime) - Date.parse(other.startTime)),

    addMeeting: (host: Person, { guests = [], lastsMinutes = 30, startsInMinutes, ...fields }: NewMeeting) => {
      const start = now() + startsInMinutes * MINUTE_MS
      const meeting: CalendarMeeting = {
        id: `event-${randomUUID()}`,
        startTime: isoTime(start),
        endTime: isoTime(start + lastsMinutes * MINUTE_MS),
        meetingLink: null,
        participants: [host.email, ...guests].map(participantAt),
        location: null,
        description: null,
        isAllDay: false,
        seriesId: null,
        ...fields,
      }
      meetings.push(meeting)
      tellPeopleOf(meeting)
      return meeting
    },

    removeMeeting: (meeting: CalendarMeeting): void => {
      removeFrom(meetings, meeting)
      tellPeopleOf(meeting)
    },
  }
}
