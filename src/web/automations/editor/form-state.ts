import { Schema } from "effect"
import { ThreadId } from "#contract/common/identifiers.ts"
import { AutomationTemplate } from "#web/api/automations/automation-template.ts"
import type { AutomationTrigger } from "#web/api/automations/automation-trigger.ts"
import { Automation, PostTarget } from "#web/api/automations/automation.ts"
import { type NamedAutomations, uniqueAutomationName } from "./automation-names.ts"
import { EventFilter, sanitizeFilter } from "./event-filter.ts"
import { offsetToTiming, TriggerTiming } from "./trigger-timing.ts"

export const AutomationFormMode = Schema.Union([
  Schema.Struct({ kind: Schema.Literal("blank") }),
  Schema.Struct({ kind: Schema.Literal("template"), template: AutomationTemplate }),
  Schema.Struct({ kind: Schema.Literal("edit"), automation: Automation }),
])
export type AutomationFormMode = typeof AutomationFormMode.Type

export const AutomationFormState = Schema.Struct({
  name: Schema.String,
  instructions: Schema.String,
  timing: TriggerTiming,
  eventType: Schema.optional(Schema.String),
  filter: EventFilter,
  postTarget: PostTarget,
  originThreadId: Schema.optional(ThreadId),
  lateToleranceMinutes: Schema.optional(Schema.Finite),
  templateId: Schema.optional(Schema.String),
  /** In the order in which they were switched on. */
  connectors: Schema.Array(Schema.String),
  requiredConnectors: Schema.Array(Schema.String),
})
export type AutomationFormState = typeof AutomationFormState.Type

export type ConnectorChoice = Pick<AutomationFormState, "connectors" | "requiredConnectors">

export const BLANK_FORM: AutomationFormState = {
  name: "",
  instructions: "",
  timing: offsetToTiming(0),
  filter: {},
  postTarget: "new",
  connectors: [],
  requiredConnectors: [],
}

const triggerFields = ({ eventType, filter, offsetMinutes }: AutomationTrigger) => ({
  eventType,
  timing: offsetToTiming(offsetMinutes),
  filter: sanitizeFilter(filter),
})

/** Without its connectors, which depend on the connection statuses: see `templateConnectors`. */
export const templateForm = (template: AutomationTemplate, existing: NamedAutomations): AutomationFormState => ({
  ...BLANK_FORM,
  ...(template.defaultTrigger && triggerFields(template.defaultTrigger)),
  name: uniqueAutomationName(template.name, existing),
  instructions: template.instructions,
  postTarget: template.postTarget,
  templateId: template.id,
})

export const editForm = (automation: Automation): AutomationFormState => ({
  ...triggerFields(automation.trigger),
  name: automation.name,
  instructions: automation.instructions,
  postTarget: automation.postTarget,
  originThreadId: automation.originThreadId,
  connectors: automation.connectors,
  requiredConnectors: automation.requiredConnectors ?? [],
  lateToleranceMinutes: automation.trigger.lateToleranceMinutes,
})

export const initialForm = (mode: AutomationFormMode, existing: NamedAutomations): AutomationFormState => {
  if (mode.kind === "blank") return BLANK_FORM
  return mode.kind === "template" ? templateForm(mode.template, existing) : editForm(mode.automation)
}

export const keepConnectors = (choice: ConnectorChoice, isKept: (id: string) => boolean): ConnectorChoice => {
  const connectors = choice.connectors.filter(isKept)
  const required = choice.requiredConnectors.filter((id) => connectors.includes(id))
  return { connectors, requiredConnectors: [...new Set(required)] }
}

export const templateConnectors = (
  { requiredConnectors = [], suggestedConnectors }: AutomationTemplate,
  isConnected: (id: string) => boolean,
): ConnectorChoice => keepConnectors({ connectors: suggestedConnectors, requiredConnectors }, isConnected)

export const withConnector = (choice: ConnectorChoice, id: string, isOn: boolean): ConnectorChoice =>
  isOn
    ? { connectors: [...new Set([...choice.connectors, id])], requiredConnectors: choice.requiredConnectors }
    : keepConnectors(choice, (other) => other !== id)

export const withRequired = (choice: ConnectorChoice, id: string, isRequired: boolean): ConnectorChoice => {
  const { connectors } = choice
  const others = choice.requiredConnectors.filter((other) => other !== id)
  return { connectors, requiredConnectors: isRequired && connectors.includes(id) ? [...others, id] : others }
}
