// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { recordAnalytics } from "#testing/analytics.ts"
import type { QuestionSequenceAction } from "#web/api/actions/action-records.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { QuestionSequenceCard } from "./question-sequence-card.tsx"
import { activeQuestionSequence, WRITE_OWN_ANSWER_LABEL } from "./question-sequence.ts"

const sequence: QuestionSequenceAction = {
  type: "question_sequence",
  questions: [
    { prompt: "Who?", options: ["Ada", "Ben"] },
    { prompt: "Why?", options: ["Price"] },
    { prompt: "When?", options: ["Today", "Tomorrow"] },
  ],
}

const radio = (name: string) => screen.getByRole("radio", { name })
const button = (name: string) => screen.getByRole<HTMLButtonElement>("button", { name })
const field = () => screen.getByLabelText<HTMLTextAreaElement>("Your answer")
const write = (value: string) => fireEvent.change(field(), { target: { value } })
const answerWith = (name: string) => [radio(name), button("Next")].forEach((element) => fireEvent.click(element))

test("the answers are sent as one turn, and the card stays editable until that is taken", () => {
  const tracked = recordAnalytics()
  const onSubmit = vi.fn<(text: string) => boolean>().mockReturnValueOnce(false).mockReturnValue(true)
  render(<QuestionSequenceCard sequence={sequence} onSubmit={onSubmit} />)
  answerWith("Ada")
  expect(document.activeElement).toBe(radio("Price"))
  fireEvent.click(radio(WRITE_OWN_ANSWER_LABEL))
  write(" The pilot \n\n went well ")
  for (const key of [{ shiftKey: true }, { isComposing: true }, {}]) {
    screen.getByText("Question 2 of 3")
    fireEvent.keyDown(field(), { key: "Enter", ...key })
  }
  expect(screen.getByRole("list", { name: "Answered questions" }).textContent).toBe("Who?AdaWhy?The pilot went well")

  answerWith("Tomorrow")
  expect([button("Next").disabled, tracked.length]).toEqual([false, 1])
  fireEvent.click(button("Next"))
  expect(onSubmit).toHaveBeenLastCalledWith("1. Who?\n- Ada\n2. Why?\n- The pilot went well\n3. When?\n- Tomorrow")
  expect(document.querySelectorAll("button:not([disabled])")).toHaveLength(0)
  expect(tracked).toEqual([
    ["thread.question_sequence.presented", { question_count: 3 }],
    ["thread.question_sequence.completed", { question_count: 3, written_count: 1 }],
  ])
})

test("a click on the own answer leads into its field, and the keyboard stays with the choices", async () => {
  render(<QuestionSequenceCard sequence={sequence} onSubmit={() => true} />)
  radio(WRITE_OWN_ANSWER_LABEL).focus()
  fireEvent.click(radio(WRITE_OWN_ANSWER_LABEL))
  await new Promise(requestAnimationFrame)
  expect(document.activeElement).toBe(radio(WRITE_OWN_ANSWER_LABEL))
  fireEvent.click(radio(WRITE_OWN_ANSWER_LABEL), { detail: 1 })
  await new Promise(requestAnimationFrame)
  expect(document.activeElement).toBe(field())
})

test("a blank answer doesn't count, and going back finds the choice and the written text again", () => {
  render(<QuestionSequenceCard sequence={sequence} onSubmit={() => true} />)
  fireEvent.click(radio(WRITE_OWN_ANSWER_LABEL))
  write("  ")
  expect([button("Next").disabled, fireEvent.keyDown(field(), { key: "Enter" })]).toEqual([true, false])
  write("Ines")
  answerWith("Ben")
  fireEvent.click(button("Back"))
  expect(radio("Ben").getAttribute("aria-checked")).toBe("true")
  fireEvent.click(radio(WRITE_OWN_ANSWER_LABEL))
  expect(field().value).toBe("Ines")
})

const message = (role: DisplayMessage["role"], ...actions: Array<object>) =>
  ({ id: "", role, content: "", actions }) as DisplayMessage

test.each([
  ["a live suggestion", message("assistant", { type: "live_call_suggestion" }), sequence],
  ["a separator", message("system"), sequence],
  ["a user message", message("user"), null],
  ["another reply", message("assistant"), null],
])("the sequence that is open after %s", (_name, later, open) => {
  expect(activeQuestionSequence([message("assistant", sequence), later])).toBe(open)
})
