import { MINUTE_MS } from "../../time.ts"
import type { World } from "../../world.ts"
import type { StoredAutomation } from "../automation-store.ts"
import { type Subject, subjectsOf } from "../subjects.ts"
import { startRun, subjectFields } from "./run-attempt.ts"

/** Limits each timer, because timers are paused while the computer sleeps. */
const LONGEST_SLEEP_MS = MINUTE_MS

/** Whether the meeting's run has started. A meeting that was rescheduled since gets another run. */
const hasRun = (world: World, automation: StoredAutomation, { meeting, runsAt }: Subject) =>
  world.automations
    .runsOf(automation)
    .some(
      ({ kind, subjectKey, targetAt }) => kind === "scheduled" && subjectKey === meeting.id && +targetAt === +runsAt,
    )

const fire = (world: World, automation: StoredAutomation, subject: Subject): void => {
  const { lateToleranceMinutes = Infinity } = automation.trigger
  const minutesLate = Math.floor((world.now() - subject.runsAt.getTime()) / MINUTE_MS)
  if (minutesLate <= lateToleranceMinutes) return void startRun(world, automation, subject, "scheduled")
  const fields = { kind: "scheduled", targetAt: subject.runsAt, ...subjectFields(subject) } as const
  const missed = { outcome: "failed", failureCode: "not_started_in_time", summary: "not started in time" } as const
  world.automations.endRun(automation, world.automations.queueRun(automation, fields), missed)
}

/** Starts the runs that are due, and sets the timer for the next one. Called after every change to the schedule. */
export const checkSchedule = (world: World): void => {
  const { automations } = world
  const enabled = automations.all.filter((each) => each.enabled && !world.people.removedFrom.has(each.ownerId))
  let sleepMs = LONGEST_SLEEP_MS
  for (const automation of enabled) {
    for (const subject of subjectsOf(world, automation)) {
      const dueAt = subject.runsAt.getTime()
      if (dueAt > world.now()) sleepMs = Math.min(sleepMs, dueAt - world.now())
      else if (dueAt >= automation.armedAt && !hasRun(world, automation, subject)) fire(world, automation, subject)
    }
  }
  automations.cancelWakeUp()
  if (enabled.length > 0) automations.cancelWakeUp = world.after(sleepMs, () => checkSchedule(world))
}
