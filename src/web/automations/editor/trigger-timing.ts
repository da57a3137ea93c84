import { Schema } from "effect"
import { TRIGGER_BEFORE_MIN_MINUTES, TRIGGER_OFFSET_MAX_MINUTES } from "#web/api/automations/automation-trigger.ts"

export const TriggerTiming = Schema.Struct({
  direction: Schema.Literals(["at", "before", "after"]),
  /** NaN while its input is empty. */
  amount: Schema.Number,
  unit: Schema.Literals(["minutes", "hours"]),
})
export type TriggerTiming = typeof TriggerTiming.Type

// Rounded, because 4.1 * 60 is 245.99999999999997.
const minutesOf = ({ amount, unit }: TriggerTiming): number =>
  unit === "hours" ? Math.round(amount * 60 * 1e6) / 1e6 : amount

export const timingToOffset = (timing: TriggerTiming): number => {
  if (timing.direction === "at") return 0
  return timing.direction === "before" ? -minutesOf(timing) : minutesOf(timing)
}

export const offsetToTiming = (offsetMinutes: number): TriggerTiming => {
  if (offsetMinutes === 0) return { direction: "at", amount: 0, unit: "minutes" }
  const [direction, minutes] = [offsetMinutes < 0 ? "before" : "after", Math.abs(offsetMinutes)] as const
  return minutes % 60 === 0
    ? { direction, amount: minutes / 60, unit: "hours" }
    : { direction, amount: minutes, unit: "minutes" }
}

/** Judged by the chosen direction and not by the offset's sign: "0 minutes before" and "-30 after" are refused. */
export const isTimingInBounds = (timing: TriggerTiming): boolean => {
  if (timing.direction === "at") return true
  const minutes = minutesOf(timing)
  const least = timing.direction === "before" ? TRIGGER_BEFORE_MIN_MINUTES : 0
  return Number.isInteger(minutes) && minutes >= least && minutes <= TRIGGER_OFFSET_MAX_MINUTES
}

export const withDirection = (timing: TriggerTiming, direction: TriggerTiming["direction"]): TriggerTiming =>
  timing.direction === "at" && direction !== "at" ? { direction, amount: 1, unit: "hours" } : { ...timing, direction }
