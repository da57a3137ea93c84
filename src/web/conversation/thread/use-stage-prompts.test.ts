// @vitest-environment happy-dom
import { renderHook } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { recordAnalytics } from "#testing/analytics.ts"
import { type StagePromptsInput, useStagePrompts } from "./use-stage-prompts.ts"

const asked = (createdAt?: string) => [{ id: "1", role: "user", content: "Hi", createdAt } as const]
const promptsFor = (input: Partial<StagePromptsInput>) =>
  renderHook(useStagePrompts, {
    initialProps: {
      stage: "upcoming",
      notRecorded: false,
      stageBeganAt: "2026-03-04T10:00:00Z",
      messages: [],
      work: new Set<string>(),
      hasEmptyArea: true,
      questionSequenceOpen: false,
      disabled: false,
      send: () => true,
      focusComposer: () => {},
      ...input,
    },
  }).result.current

test.each<[string, Partial<StagePromptsInput>, string]>([
  ["an empty upcoming meeting", {}, "emptyArea research_attendees"],
  ["a screen without an empty area", { hasEmptyArea: false }, "shelf research_attendees"],
  ["a prepared meeting", { work: new Set(["preparation"]) }, ""],
  ["unknown work", { work: null }, ""],
  ["an unrecorded meeting", { notRecorded: true }, ""],
  ["loading messages", { messages: null }, ""],
  ["open questions", { questionSequenceOpen: true }, ""],
  ["a live call", { stage: "live" }, "inactive"],
  [
    "a message from before the end",
    { stage: "ended", work: null, messages: asked("2026-03-04T09:59:00Z") },
    "shelf deal_status",
  ],
  ["a message since the end", { stage: "ended", messages: asked("2026-03-04T10:00:00.000Z") }, ""],
  ["a pending message", { stage: "ended", messages: asked() }, ""],
  ["an unknown start", { stage: "ended", stageBeganAt: null, messages: asked("2020-01-01T00:00:00Z") }, ""],
])("the prompts for %s", (_name, input, expected) => {
  const { active, ...surfaces } = promptsFor(input)
  const offered = Object.entries(surfaces).flatMap(([surface, prompts]) =>
    prompts.map(({ key }) => `${surface} ${key}`),
  )
  expect([...(active ? [] : ["inactive"]), ...offered].join()).toBe(expected)
})

test("choosing a prompt sends its label, and tells whether it was taken", () => {
  const tracked = recordAnalytics()
  const [send, focusComposer] = [vi.fn<() => boolean>(() => false), vi.fn<() => void>()]
  expect(promptsFor({ send, focusComposer }).emptyArea[0]!.onSelect()).toBe(false)
  expect([send.mock.calls, focusComposer.mock.calls]).toEqual([[["Research the attendees"]], [[]]])
  expect(tracked).toEqual([
    ["quick_prompt.selected", { key: "research_attendees", surface: "empty_area", state: "meeting_upcoming" }],
  ])
})
