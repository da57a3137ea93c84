import { expect, test } from "vitest"
import { MEETING_PREP, TEMPLATES } from "#local/backend/automations/templates.ts"
import { EventSubscriptionId } from "#web/api/automations/automation-trigger.ts"
import { anAutomation, aSummary } from "../automations.fixture.ts"
import { sortAutomations } from "./sort-automations.ts"
import { newestFromTemplate, templateSwitchPayload } from "./template-rules.ts"

const due = (name: string, times: ReadonlyArray<number>, known = true) => {
  const runs = times.map((time) => ({ subjectKey: "", label: "", subjectAt: new Date(time), runsAt: new Date(time) }))
  return aSummary({ automation: anAutomation({ name }), upcoming: { known, runs } })
}

test.each([
  ["next_run", "E c D a B"],
  ["name", "a B c D E"],
] as const)("sorted by %s", (sort, names) => {
  const summaries = [due("B", []), due("D", [5]), due("a", [1], false), due("E", [9, 2]), due("c", [5])]
  expect(sortAutomations(summaries, sort).map(({ automation }) => automation.name)).toEqual(names.split(" "))
})

test("a template stands for the newest automation that was made from it", () => {
  const made = (templateId: string, time: number) =>
    aSummary({ automation: anAutomation({ templateId, createdAt: new Date(time) }) })
  const existing = [made(MEETING_PREP.id, 1), made(MEETING_PREP.id, 2), made("other", 3)]
  expect(newestFromTemplate(MEETING_PREP, existing)).toBe(existing[1]!.automation)
})

test("a template's switch sends its lead time, a free name and the connectors that are connected", () => {
  const template = {
    ...MEETING_PREP,
    name: "Brief me",
    defaultTrigger: { ...MEETING_PREP.defaultTrigger, subscriptionId: EventSubscriptionId.make("s") },
    adjustments: [{ name: "lead", default: 45, sets: ["lateToleranceMinutes", "offsetMinutes"] }],
    requiredConnectors: ["slack", "salesforce", "slack"],
  } as const
  const payload = templateSwitchPayload(template, [aSummary()], (id) => id !== "salesforce")
  expect(payload).toMatchObject({
    name: "Brief me · 2",
    connectors: ["hubspot", "slack"],
    requiredConnectors: ["slack"],
  })
  expect(payload?.trigger).toEqual({ ...MEETING_PREP.defaultTrigger, offsetMinutes: -45, lateToleranceMinutes: 40 })
  expect(templateSwitchPayload({ ...template, postTarget: "origin" }, [], () => true)).toBeNull()
})

test.each(TEMPLATES)("the switch of $name can turn it on", (template) => {
  expect(templateSwitchPayload(template, [], () => true)).toMatchObject({ templateId: template.id })
})
