import { Predicate, Record } from "effect"
import type { AutomationEventType, EventTypeAttribute } from "#web/api/automations/automation-event-type.ts"
import type { AutomationTrigger } from "#web/api/automations/automation-trigger.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { isColleague, type Person } from "../people/people-store.ts"
import type { World } from "../world.ts"

export const MEETING_STARTS = "calendar.meeting_starts"
export const MEETING_ENDS = "calendar.meeting_ends"

const EVENT_TYPES = [
  { eventType: MEETING_STARTS, description: "A meeting starts" },
  { eventType: MEETING_ENDS, description: "A meeting ends" },
]

const MANY_PEOPLE = 5

interface Attribute extends Pick<EventTypeAttribute, "kind" | "label" | "name" | "valueLabels"> {
  readonly valueFor: (meeting: CalendarMeeting, person: Person) => string | number | boolean
}

const attendeesOf = ({ participants }: CalendarMeeting) => participants.filter(({ resource }) => !resource)

const ATTRIBUTES: ReadonlyArray<Attribute> = [
  {
    name: "audience",
    label: "Attendees",
    kind: "string",
    valueLabels: { external: "Someone outside my company", internal: "Only colleagues" },
    valueFor: (meeting, person) =>
      attendeesOf(meeting).every(({ email }) => isColleague(person, email)) ? "internal" : "external",
  },
  {
    name: "attendeeCount",
    label: "Number of people",
    kind: "number",
    valueLabels: { 1: "Only me", 2: "2", 3: "3", 4: "4", [MANY_PEOPLE]: `${MANY_PEOPLE} or more` },
    valueFor: (meeting) => Math.min(MANY_PEOPLE, attendeesOf(meeting).length),
  },
  {
    name: "recurring",
    label: "Recurring",
    kind: "boolean",
    valueLabels: {},
    valueFor: ({ seriesId }) => seriesId !== null,
  },
  {
    name: "hasMeetingLink",
    label: "Has a meeting link",
    kind: "boolean",
    valueLabels: {},
    valueFor: ({ meetingLink }) => meetingLink !== null,
  },
]

export const eventTypesFor = (world: World, person: Person): ReadonlyArray<AutomationEventType> =>
  EVENT_TYPES.map(({ description, eventType }) => ({
    eventType,
    description,
    feature: "calendar",
    available: world.calendar.providers.has(person.id),
    unavailableCopy: "Connect your calendar to use this event",
    attributes: ATTRIBUTES.map(({ kind, label, name, valueLabels }) => ({
      name,
      label,
      kind,
      values: Record.keys(valueLabels),
      valueLabels,
    })),
  }))

/** The values that the filter allows for an attribute. Empty if it allows any value. */
export const allowedValues = ({ filter }: AutomationTrigger, name: string): ReadonlyArray<unknown> =>
  Predicate.hasProperty(filter, name) ? [filter[name]].flat() : []

export const matchesFilter = (trigger: AutomationTrigger, meeting: CalendarMeeting, person: Person): boolean =>
  ATTRIBUTES.every(({ name, valueFor }) => {
    const allowed = allowedValues(trigger, name)
    return allowed.length === 0 || allowed.includes(valueFor(meeting, person))
  })

export const eventTimeOf = ({ eventType }: AutomationTrigger, meeting: CalendarMeeting): number =>
  Date.parse(eventType === MEETING_ENDS ? meeting.endTime : meeting.startTime)
