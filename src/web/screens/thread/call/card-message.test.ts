import { expect, test } from "vitest"
import { pendingCardMessage } from "./card-message.ts"

test.each([
  ["chat", "next_move", true],
  ["chat", "catch_up", false],
  ["panel", "next_move", false],
] as const)("in the %s, the pending card of a %s offers a longer answer: %s", (surface, kind, drillDownEnabled) => {
  const turn = { id: "1", role: "assistant", content: "", card: { cardId: "1", kind, sourceLine: null } } as const
  expect(pendingCardMessage(turn, surface).actions).toMatchObject([{ drillDownEnabled }])
})
