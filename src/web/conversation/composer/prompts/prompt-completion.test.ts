import { expect, test } from "vitest"
import { findPromptCompletion } from "./prompt-completion.ts"

const prompts = ["Catch up", "Call notes", "Recap"].map((label) => ({
  key: label,
  label,
  disabled: label === "Recap",
  onSelect: () => true,
}))

test.each([
  [{ text: " CAT " }, { key: "Tab", typedLength: 3 }],
  [{ text: "catch up" }, { key: "Tab", typedLength: 8 }],
  [
    { text: "Catch up", filledKey: "Catch up" },
    { key: "Enter", typedLength: 8 },
  ],
  [{ text: "Catch up" }, null],
  [{ text: "ca" }, null],
  [{ text: "rec" }, null],
  [{ text: "cat", stage: "ended" }, null],
  [{ text: "cat", isTwoRow: false }, null],
] as const)("%j completes as %j", (typing, expected) => {
  const completion = findPromptCompletion({ stage: "live", isTwoRow: true, prompts, filledKey: null, ...typing })
  expect(completion).toEqual(expected && { ...expected, prompt: prompts[0] })
})
