import { TEAMS_MEETING } from "../../recording-sdk/call-script.ts"
import { DAY_MINUTES } from "../time.ts"
import type { NewMeeting } from "./calendar-store.ts"

const weeklyReview = (week: number): NewMeeting => ({
  id: week === 0 ? "event-weekly-pipeline-review" : `event-weekly-pipeline-review-${week}`,
  seriesId: "series-weekly-pipeline",
  title: "Weekly pipeline review",
  startsInMinutes: 300 + week * 7 * DAY_MINUTES,
  meetingLink: "https://meet.google.com/wkl-ypip-rev",
  guests: ["idris@halvorn.example"],
})

/** The call that the local recording SDK plays. It is in the calendar of everybody who has no other meetings. */
export const PILOT_REVIEW_MEETING: NewMeeting = {
  id: "event-vessim-freight-pilot-review",
  title: "Vessim Freight: pilot review",
  startsInMinutes: -10,
  lastsMinutes: 40,
  meetingLink: "https://zoom.us/j/95512345678?pwd=c2FtcGxl",
  guests: ["ada@vessim.example"],
}

/** The ids are fixed, so that tests can name the meetings. */
export const MARAS_MEETINGS: ReadonlyArray<NewMeeting> = [
  PILOT_REVIEW_MEETING,
  // Its card appears a minute before it starts: late enough to have signed in, early enough to still be watching.
  {
    id: "event-ostrel-health-security-questions",
    ...TEAMS_MEETING,
    startsInMinutes: 5,
    guests: ["ben@ostrel.example"],
  },
  {
    id: "event-pellowby-foods-renewal",
    title: "Pellowby Foods: renewal",
    startsInMinutes: 150,
    lastsMinutes: 45,
    meetingLink: "https://zoom.us/j/95587654321",
    guests: ["ines@pellowby.example"],
  },
  weeklyReview(0),
  weeklyReview(1),
  {
    id: "event-tindral-first-call",
    title: "Tindral: first call",
    startsInMinutes: DAY_MINUTES + 60,
    meetingLink: "https://zoom.us/j/95500011122",
    guests: ["jonas@tindral.example"],
  },
  // Its id is that of its series, so a recording mode for this meeting alone is refused.
  {
    id: "series-forecast",
    seriesId: "series-forecast",
    title: "Monthly forecast",
    startsInMinutes: 2 * DAY_MINUTES,
    meetingLink: "https://meet.google.com/mon-fore-cst",
    guests: ["idris@halvorn.example"],
  },
]

const IDRIS = { email: "idris@halvorn.example", name: "Idris Bell", responseStatus: "accepted" } as const

/** He records with the bot, so one of them is running: there is always a call to add it to. */
export const IDRIS_MEETINGS: ReadonlyArray<NewMeeting> = [
  {
    id: "event-vessim-freight-rollout-plan",
    title: "Vessim Freight: rollout plan",
    startsInMinutes: -12,
    lastsMinutes: 60,
    meetingLink: "https://meet.google.com/vfr-roll-out",
    guests: ["ada@vessim.example"],
  },
  {
    id: "event-ostrel-health-executive-check-in",
    title: "Ostrel Health: executive check-in",
    startsInMinutes: 90,
    meetingLink: "https://ostrel.webex.com/meet/ben",
    participants: [
      IDRIS,
      { email: "ben@ostrel.example", name: null, responseStatus: "accepted" },
      { email: "legal@ostrel.example", name: null, responseStatus: "declined" },
    ],
  },
  {
    id: "event-territory-planning",
    title: "Territory planning",
    startsInMinutes: DAY_MINUTES + 120,
    lastsMinutes: 90,
    location: "Harbour room",
    participants: [
      IDRIS,
      { email: "harbour@rooms.halvorn.example", name: "Harbour room", responseStatus: "accepted", resource: true },
    ],
  },
]
