/*
 * Describes an automation's trigger and post target in English. The meeting filter becomes a
 * phrase such as "each recurring internal meeting", and the offset is put in front of it as a
 * duration.
 */
import type { AutomationTrigger } from "#web/api/automations/automation-trigger.ts"
import type { PostTarget } from "#web/api/automations/automation.ts"
import { DAY_MINUTES } from "../time.ts"
import { allowedValues, MEETING_ENDS } from "./event-types.ts"

/**
 * Largest unit first, because the first one that divides the minutes evenly is used: 1,440 gives
 * "1 day", 120 gives "2 hours" and 90 stays "90 minutes". The unit of one minute guarantees a
 * match for whole minutes.
 */
const UNITS = [
  [DAY_MINUTES, "day"],
  [60, "hour"],
  [1, "minute"],
] as const

const durationInWords = (minutes: number): string => {
  const [length, unit] = UNITS.find(([length]) => minutes % length === 0)!
  return `${minutes / length} ${unit}${minutes === length ? "" : "s"}`
}

const meetingInWords = (trigger: AutomationTrigger): string => {
  // Gives a word only if the filter allows exactly one value. With none or several, the property
  // doesn't narrow the phrase to one word and is left out.
  const only = (name: string, words: Readonly<Record<string, string>>) => {
    const allowed = allowedValues(trigger, name)
    return allowed.length === 1 ? words[String(allowed[0])] : undefined
  }
  // The value 5 stands for five or more, so [3, 5] becomes "3 or 5+".
  const counts = allowedValues(trigger, "attendeeCount").map((count) => (count === 5 ? "5+" : String(count)))
  return [
    "each",
    only("recurring", { true: "recurring", false: "one-off" }),
    only("audience", { external: "external", internal: "internal" }),
    "meeting",
    counts.length > 0 && `of ${counts.join(" or ")} ${counts.join() === "1" ? "person" : "people"}`,
    only("hasMeetingLink", { true: "with a link", false: "without a link" }),
  ]
    .filter(Boolean)
    .join(" ")
}

export const triggerInWords = (trigger: AutomationTrigger): string => {
  const { eventType, offsetMinutes } = trigger
  const event = `${meetingInWords(trigger)} ${eventType === MEETING_ENDS ? "ends" : "starts"}`
  // Handled first, since zero is divisible by every unit and would read "0 days after".
  if (offsetMinutes === 0) return `When ${event}`
  return `${durationInWords(Math.abs(offsetMinutes))} ${offsetMinutes < 0 ? "before" : "after"} ${event}`
}

export const TARGET_IN_WORDS: Readonly<Record<PostTarget, string>> = {
  subject: "the meeting's thread",
  origin: "the thread it was created in",
  new: "a new thread for each run",
}
