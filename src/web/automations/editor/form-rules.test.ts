import { describe, expect, test } from "vitest"
import { MEETING_ENDS, MEETING_STARTS } from "#local/backend/automations/event-types.ts"
import { anAutomation } from "../automations.fixture.ts"
import { uniqueAutomationName } from "./automation-names.ts"
import { attributeLabel, attributeValueLabel, sanitizeFilter, toggleFilterValue } from "./event-filter.ts"
import { automationChangePatch, automationCreatePayload } from "./form-requests.ts"
import { type AutomationFormState, BLANK_FORM, editForm } from "./form-state.ts"
import { offsetToTiming } from "./trigger-timing.ts"

type Fields = Partial<AutomationFormState>

const TYPES = [
  { eventType: MEETING_STARTS, available: true },
  { eventType: MEETING_ENDS, available: false },
]

describe("creating", () => {
  const payload = (fields: Fields) =>
    automationCreatePayload({ ...BLANK_FORM, instructions: " Do it ", eventType: MEETING_STARTS, ...fields }, TYPES)

  test("texts are trimmed, and an empty name is left out", () =>
    expect(payload({ name: " " })).toStrictEqual({
      instructions: "Do it",
      trigger: { kind: "event", eventType: MEETING_STARTS, offsetMinutes: 0, filter: {} },
      postTarget: "new",
      connectors: [],
      requiredConnectors: [],
      source: "modal",
    }))

  test.each<[string, Fields, boolean]>([
    ["blank instructions", { instructions: " \n" }, false],
    ["4,001 characters", { instructions: "i".repeat(4001) }, false],
    ["4,000 characters and trailing spaces", { instructions: `${"i".repeat(4000)}  ` }, true],
    ["no event", { eventType: undefined }, false],
    ["an unavailable event", { eventType: MEETING_ENDS }, false],
    ["an origin that isn't known", { postTarget: "origin" }, false],
  ])("a form with %s", (_case, fields, isValid) => expect(payload(fields) !== null).toBe(isValid))

  test.each([
    ["before", 14, "minutes", undefined],
    ["before", 0, "minutes", undefined],
    ["before", 15, "minutes", [-15, 10]],
    ["before", 168, "hours", [-10_080, 10_075]],
    ["before", 169, "hours", undefined],
    ["after", 0, "minutes", [0, undefined]],
    ["after", -30, "minutes", undefined],
    ["after", 10_081, "minutes", undefined],
    ["after", 4.1, "hours", [246, undefined]],
    ["after", 0.5, "minutes", undefined],
    ["after", Number.NaN, "minutes", undefined],
    ["at", Number.NaN, "hours", [0, undefined]],
  ] as const)("%s, %d %s gives the offset and tolerance %j", (direction, amount, unit, expected) => {
    const trigger = payload({ timing: { direction, amount, unit } })?.trigger
    expect(trigger && [trigger.offsetMinutes, trigger.lateToleranceMinutes]).toEqual(expected)
  })
})

describe("editing", () => {
  const trigger = { ...anAutomation().trigger, filter: { recurring: true, size: [2, 3] } }
  const automation = anAutomation({ trigger, connectors: ["hubspot", "slack"] })

  test.each<[string, Fields, unknown]>([
    ["nothing", {}, {}],
    ["an emptied name", { name: "" }, {}],
    ["the order of connectors", { connectors: ["slack", "hubspot"] }, {}],
    ["the order of filters", { filter: { size: [2, 3], recurring: true } }, {}],
    ["the unit alone", { timing: { direction: "before", amount: 60, unit: "minutes" } }, {}],
    ["the name and target", { name: " New ", postTarget: "subject" }, { name: "New", postTarget: "subject" }],
    ["a required connector", { requiredConnectors: ["slack"] }, { requiredConnectors: ["slack"] }],
    ["a filter, which keeps the tolerance", { filter: {} }, { trigger: { ...trigger, filter: {} } }],
    [
      "the offset, which sets the tolerance",
      { timing: offsetToTiming(-30) },
      { trigger: { ...trigger, offsetMinutes: -30, lateToleranceMinutes: 25 } },
    ],
    [
      "the side of the event",
      { timing: offsetToTiming(90) },
      { trigger: { ...trigger, offsetMinutes: 90, lateToleranceMinutes: undefined } },
    ],
    ["the offset to one out of bounds", { timing: offsetToTiming(-5) }, null],
  ])("a change of %s", (_case, fields, patch) =>
    expect(automationChangePatch({ ...editForm(automation), ...fields }, automation, TYPES)).toEqual(patch),
  )

  test("an automation whose event is unavailable can be saved while its trigger is left alone", () => {
    const patch = (fields: Fields) => automationChangePatch({ ...editForm(automation), ...fields }, automation, [])
    expect([patch({ name: "New" }), patch({ filter: {} })]).toEqual([{ name: "New" }, null])
  })
})

test.each([
  [" Daily prep ", ["Other"], "Daily prep"],
  ["Daily prep", ["daily prep", "Daily Prep · 2"], "Daily prep · 3"],
  ["n".repeat(120), ["n".repeat(120)], `${"n".repeat(116)} · 2`],
  [`${"n".repeat(119)}😀`, [], "n".repeat(119)],
])("the template name %j among %j", (name, taken, unique) =>
  expect(
    uniqueAutomationName(
      name,
      taken.map((each) => ({ automation: { name: each } })),
    ),
  ).toBe(unique),
)

test("a stored filter is reduced to what the editor can show", () => {
  const stored = { a: false, b: [1, "2", 3], c: [], d: [{}], e: null, f: {} }
  expect([sanitizeFilter(stored), sanitizeFilter(["a"])]).toEqual([{ a: false, b: [1, 3] }, {}])
})

describe("an attribute", () => {
  const values = ["1", "2", "very_many"]
  const attribute = { name: "attendeeCount", label: " ", kind: "number", values, valueLabels: {} } as const

  test("without labels is named readably", () =>
    expect([attributeLabel(attribute), attributeValueLabel(attribute, "very_many")]).toEqual([
      "Attendee count",
      "Very many",
    ]))

  test.each([
    [undefined, "2", 2],
    [2, "1", [1, 2]],
    [[1, 2], "1", 2],
    [2, "2", undefined],
    [2, "very_many", 2],
  ])("a filter of %j becomes, after a toggle of %s, %j", (stored, toggled, next) =>
    expect(toggleFilterValue(attribute, stored, toggled)).toEqual(next),
  )
})
