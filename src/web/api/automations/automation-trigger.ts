import { Schema } from "effect"

export const TRIGGER_OFFSET_MAX_MINUTES = 10_080
export const TRIGGER_BEFORE_MIN_MINUTES = 15
export const TRIGGER_TOLERANCE_MARGIN_MINUTES = 5

export const EventSubscriptionId = Schema.String.pipe(Schema.brand("EventSubscriptionId"))
export type EventSubscriptionId = typeof EventSubscriptionId.Type

export const TriggerKind = Schema.Literal("event")
export type TriggerKind = typeof TriggerKind.Type

/** A trigger as a client sends it. */
export const AutomationTriggerInput = Schema.Struct({
  kind: TriggerKind,
  eventType: Schema.String,
  /** Negative before the event, positive after it. */
  offsetMinutes: Schema.Int,
  /** How late a missed run may still start. */
  lateToleranceMinutes: Schema.optionalKey(Schema.Int),
  /** From the name of an attribute of the event type to a value or a list of values. */
  filter: Schema.Json,
})
export type AutomationTriggerInput = typeof AutomationTriggerInput.Type

export const AutomationTrigger = Schema.Struct({
  ...AutomationTriggerInput.fields,
  subscriptionId: Schema.optionalKey(EventSubscriptionId),
})
export type AutomationTrigger = typeof AutomationTrigger.Type

/** Limits in minutes before or after the event, whichever side the trigger is on. */
export const TriggerBounds = Schema.Struct({
  offsetMinMinutes: Schema.Finite,
  offsetMaxMinutes: Schema.Finite,
  toleranceMaxMinutes: Schema.optionalKey(Schema.Finite),
})
export type TriggerBounds = typeof TriggerBounds.Type

type Timing = Pick<AutomationTrigger, "offsetMinutes" | "lateToleranceMinutes">

/** A late run of a trigger before the event must still start before it. */
export const triggerBounds = ({ offsetMinutes }: Timing): TriggerBounds =>
  offsetMinutes < 0
    ? {
        offsetMinMinutes: TRIGGER_BEFORE_MIN_MINUTES,
        offsetMaxMinutes: TRIGGER_OFFSET_MAX_MINUTES,
        toleranceMaxMinutes: Math.max(0, Math.floor(-offsetMinutes - TRIGGER_TOLERANCE_MARGIN_MINUTES)),
      }
    : { offsetMinMinutes: 0, offsetMaxMinutes: TRIGGER_OFFSET_MAX_MINUTES }

/** Not part of the schema, because the backend responds to a violation with `InvalidAutomation` and the bounds. */
export const isTriggerInBounds = (timing: Timing): boolean => {
  const { offsetMaxMinutes, offsetMinMinutes, toleranceMaxMinutes = Infinity } = triggerBounds(timing)
  const distance = Math.abs(timing.offsetMinutes)
  return (
    Number.isInteger(distance) &&
    distance >= offsetMinMinutes &&
    distance <= offsetMaxMinutes &&
    (timing.lateToleranceMinutes ?? 0) <= toleranceMaxMinutes
  )
}
