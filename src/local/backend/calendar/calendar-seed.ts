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

/** The ids are fixed, so that tests can name the meetings. */
export const SEEDED_MEETINGS: ReadonlyArray<NewMeeting> = [
  // The call that the local recording SDK plays.
  {
    id: "event-vessim-freight-pilot-review",
    title: "Vessim Freight: pilot review",
    startsInMinutes: -10,
    lastsMinutes: 40,
    meetingLink: "https://zoom.us/j/95512345678?pwd=c2FtcGxl",
    guests: ["ada@vessim.example"],
  },
  // Its card appears a minute before it starts: late enough to have signed in, early enough to still be watching.
  {
    id: "event-ostrel-health-security-questions",
    title: "Ostrel Health: security questions",
    startsInMinutes: 5,
    meetingLink: "https://meet.google.com/abc-defg-hij",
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
  // Known only by the id of its series, so that it takes no choice of its own.
  {
    id: "series-forecast",
    seriesId: "series-forecast",
    title: "Monthly forecast",
    startsInMinutes: 2 * DAY_MINUTES,
    meetingLink: "https://meet.google.com/mon-fore-cst",
    guests: ["idris@halvorn.example"],
  },
]
