/*
 * Decides, without side effects, which automation belongs to a template and what request would
 * create one. A template's switch acts on the newest automation made from it and asks for a
 * payload when there is none. A null payload means that the switch alone can't create the
 * automation.
 */
import type { AutomationCreate } from "#web/api/automations/automation-requests.ts"
import type { AutomationTemplate, TemplateAdjustment } from "#web/api/automations/automation-template.ts"
import { TRIGGER_TOLERANCE_MARGIN_MINUTES } from "#web/api/automations/automation-trigger.ts"
import type { Automation, AutomationSummary } from "#web/api/automations/automation.ts"
import { type NamedAutomations, uniqueAutomationName } from "../editor/automation-names.ts"
import { templateConnectors } from "../editor/form-state.ts"

export const newestFromTemplate = (
  { id }: AutomationTemplate,
  existing: ReadonlyArray<AutomationSummary>,
): Automation | undefined =>
  existing
    .map(({ automation }) => automation)
    .filter(({ templateId }) => templateId === id)
    .toSorted((one, other) => other.createdAt.getTime() - one.createdAt.getTime())[0]

const isLeadTime = ({ sets }: TemplateAdjustment): boolean =>
  sets.length === 2 && sets.includes("offsetMinutes") && sets.includes("lateToleranceMinutes")

/** Null for a template that needs a choice in the editor first. */
export const templateSwitchPayload = (
  template: AutomationTemplate,
  existing: NamedAutomations,
  isConnected: (id: string) => boolean,
): AutomationCreate | null => {
  const { adjustments, defaultTrigger, id, instructions, name, postTarget } = template
  if (!defaultTrigger || postTarget === "origin") return null
  const { subscriptionId: _subscriptionId, ...trigger } = defaultTrigger
  // A lead of 30 gives an offset of -30 and a tolerance of 30 less the margin, so both follow from
  // one number. Without a lead, `timing` is false, which spreads to nothing and leaves the values
  // of the default trigger in place.
  const lead = adjustments.find(isLeadTime)?.default
  const timing = lead !== undefined && {
    offsetMinutes: -lead,
    lateToleranceMinutes: lead - TRIGGER_TOLERANCE_MARGIN_MINUTES,
  }
  return {
    name: uniqueAutomationName(name, existing),
    templateId: id,
    instructions,
    trigger: { ...trigger, ...timing },
    postTarget,
    ...templateConnectors(template, isConnected),
    source: "page",
  }
}
