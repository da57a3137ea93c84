/*
 * Defines the templates from which a user can set up an automation, each with a trigger, a place
 * to post and instructions for the assistant. The trigger's description is worked out from the
 * trigger itself, so the two can't drift apart.
 */
import type { AutomationTemplate } from "#web/api/automations/automation-template.ts"
import { type AutomationTrigger, triggerBounds } from "#web/api/automations/automation-trigger.ts"
import { triggerInWords } from "./automation-words.ts"
import { MEETING_ENDS, MEETING_STARTS } from "./event-types.ts"

export const LEAD_TIME = "leadTime"

/** A trigger before the meeting. A late run may still start until shortly before the meeting. */
export const withLeadTime = (
  trigger: Omit<AutomationTrigger, "offsetMinutes">,
  minutes: number,
): AutomationTrigger => ({
  ...trigger,
  offsetMinutes: -minutes,
  lateToleranceMinutes: triggerBounds({ offsetMinutes: -minutes }).toleranceMaxMinutes ?? 0,
})

const firedBy = (defaultTrigger: AutomationTrigger) => ({
  defaultTrigger,
  triggerInWords: triggerInWords(defaultTrigger),
})

/**
 * Shared by the templates for external meetings, which add their own event type and offset.
 */
const EXTERNAL = { kind: "event", filter: { audience: "external" } } as const
const PREP_LEAD_MINUTES = 60

/**
 * The lead time of 60 minutes becomes an offset of -60. The adjustment sets the tolerance as well,
 * because withLeadTime derives it from the same number.
 */
export const MEETING_PREP = {
  id: "meeting-prep",
  name: "Prepare for customer meetings",
  description: "A briefing on the account and the people, ready before each external meeting.",
  ...firedBy(withLeadTime({ ...EXTERNAL, eventType: MEETING_STARTS }, PREP_LEAD_MINUTES)),
  adjustments: [{ name: LEAD_TIME, default: PREP_LEAD_MINUTES, sets: ["offsetMinutes", "lateToleranceMinutes"] }],
  postTarget: "subject",
  suggestedConnectors: ["hubspot", "salesforce", "slack"],
  instructions: "Prepare me for this meeting: where the deal stands, what is still open and what to ask.",
} satisfies AutomationTemplate

/**
 * Has no late tolerance, so the schedule starts this run however late it is.
 */
export const FOLLOW_UP = {
  id: "follow-up-email",
  name: "Draft a follow-up email",
  description: "A follow-up with the next steps, ready for you to send after each external meeting.",
  ...firedBy({ ...EXTERNAL, eventType: MEETING_ENDS, offsetMinutes: 15 }),
  adjustments: [],
  postTarget: "subject",
  suggestedConnectors: ["hubspot", "salesforce"],
  instructions: "Draft a short follow-up email for this meeting, with the next steps.",
} satisfies AutomationTemplate

/**
 * The required connector makes an attempt fail before the assistant is asked if the owner can't
 * use it. Suggested connectors aren't checked there.
 */
export const CRM_NOTE = {
  id: "crm-note",
  name: "Log meetings in HubSpot",
  description: "A note on the deal after each external meeting, so the CRM stays current.",
  ...firedBy({ ...EXTERNAL, eventType: MEETING_ENDS, offsetMinutes: 30 }),
  adjustments: [],
  postTarget: "subject",
  suggestedConnectors: ["hubspot"],
  requiredConnectors: ["hubspot"],
  instructions: "Log a note about this meeting in HubSpot.",
} satisfies AutomationTemplate

/**
 * Doesn't belong to a single meeting's thread: "new" gives each run a thread of its own, and only
 * a retry returns to an earlier one.
 */
const PIPELINE_REVIEW = {
  id: "pipeline-review",
  name: "Review the pipeline",
  description: "Where each open deal stands, ready before each recurring meeting of your team.",
  ...firedBy(
    withLeadTime({ kind: "event", eventType: MEETING_STARTS, filter: { audience: "internal", recurring: true } }, 30),
  ),
  adjustments: [],
  postTarget: "new",
  suggestedConnectors: ["hubspot", "salesforce"],
  instructions: "Review my pipeline and say which deals need attention.",
} satisfies AutomationTemplate

export const TEMPLATES: ReadonlyArray<AutomationTemplate> = [MEETING_PREP, FOLLOW_UP, CRM_NOTE, PIPELINE_REVIEW]
