import type { AutomationValidationReason } from "#web/api/automations/automation-errors.ts"
import type { AutomationEventType } from "#web/api/automations/automation-event-type.ts"
import type { AutomationChange, AutomationCreate } from "#web/api/automations/automation-requests.ts"
import { type AutomationTriggerInput, triggerBounds } from "#web/api/automations/automation-trigger.ts"
import { type Automation, AUTOMATION_INSTRUCTIONS_MAX, AUTOMATION_NAME_MAX } from "#web/api/automations/automation.ts"
import { areFiltersEqual, sanitizeFilter } from "./event-filter.ts"
import type { AutomationFormState } from "./form-state.ts"
import { isTimingInBounds, timingToOffset } from "./trigger-timing.ts"

type EventTypes = ReadonlyArray<Pick<AutomationEventType, "available" | "eventType">>

/** The refusals that are shown at a field of the form. Any other failure is a toast. */
export const INLINE_AUTOMATION_REASONS: ReadonlySet<AutomationValidationReason | null> = new Set([
  "name_taken",
  "instructions_length",
  "trigger_bounds",
  "connector_not_connected",
] as const)

const areBasicsValid = (form: AutomationFormState): boolean => {
  const { length } = form.instructions.trim()
  return (
    form.name.trim().length <= AUTOMATION_NAME_MAX &&
    length > 0 &&
    length <= AUTOMATION_INSTRUCTIONS_MAX &&
    (form.postTarget !== "origin" || form.originThreadId !== undefined)
  )
}

/** Null when the form has no valid trigger. A stored late tolerance holds for as long as its offset does. */
const triggerOf = (
  form: AutomationFormState,
  eventTypes: EventTypes,
  storedOffset?: number,
): AutomationTriggerInput | null => {
  const type = eventTypes.find(({ eventType }) => eventType === form.eventType)
  if (!type?.available || !isTimingInBounds(form.timing)) return null
  const offsetMinutes = timingToOffset(form.timing)
  const lateToleranceMinutes =
    offsetMinutes === storedOffset ? form.lateToleranceMinutes : triggerBounds({ offsetMinutes }).toleranceMaxMinutes
  return {
    kind: "event",
    eventType: type.eventType,
    offsetMinutes,
    ...(lateToleranceMinutes !== undefined && { lateToleranceMinutes }),
    filter: form.filter,
  }
}

const targetOf = ({ originThreadId, postTarget }: AutomationFormState) => ({
  postTarget,
  ...(postTarget === "origin" && originThreadId && { originThreadId }),
})

export const hasTriggerChanged = (form: AutomationFormState, { trigger }: Automation): boolean =>
  form.eventType !== trigger.eventType ||
  timingToOffset(form.timing) !== trigger.offsetMinutes ||
  !areFiltersEqual(form.filter, sanitizeFilter(trigger.filter))

/** Null while the form isn't valid. Without a name the backend makes one up. */
export const automationCreatePayload = (form: AutomationFormState, eventTypes: EventTypes): AutomationCreate | null => {
  const trigger = triggerOf(form, eventTypes)
  if (!trigger || !areBasicsValid(form)) return null
  const name = form.name.trim()
  return {
    ...(name && { name }),
    instructions: form.instructions.trim(),
    trigger,
    ...targetOf(form),
    connectors: form.connectors,
    requiredConnectors: form.requiredConnectors,
    ...(form.templateId !== undefined && { templateId: form.templateId }),
    source: "modal",
  }
}

const isSameSet = (one: ReadonlyArray<string>, other: ReadonlyArray<string> = []): boolean =>
  one.every((id) => other.includes(id)) && other.every((id) => one.includes(id))

/**
 * Only what differs, or null while the form isn't valid. A trigger that was left alone isn't checked, so an automation
 * whose calendar has been disconnected can still be edited.
 */
export const automationChangePatch = (
  form: AutomationFormState,
  automation: Automation,
  eventTypes: EventTypes,
): AutomationChange | null => {
  const trigger = hasTriggerChanged(form, automation) && triggerOf(form, eventTypes, automation.trigger.offsetMinutes)
  if (trigger === null || !areBasicsValid(form)) return null
  const [name, instructions] = [form.name.trim(), form.instructions.trim()]
  const { connectors, requiredConnectors } = form
  return {
    ...(name && name !== automation.name && { name }),
    ...(instructions !== automation.instructions && { instructions }),
    ...(trigger && { trigger }),
    ...(form.postTarget !== automation.postTarget && targetOf(form)),
    ...(!isSameSet(connectors, automation.connectors) && { connectors }),
    ...(!isSameSet(requiredConnectors, automation.requiredConnectors) && { requiredConnectors }),
  }
}
