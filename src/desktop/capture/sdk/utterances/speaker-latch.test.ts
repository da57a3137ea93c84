/*
 * Checks that a placeholder or missing speaker gives way to the utterance's last real name, and
 * that a final event ends this.
 */
import { expect, test } from "vitest"
import { makeSpeakerLatch } from "./speaker-latch.ts"

const setUp = () => {
  const latch = makeSpeakerLatch()
  return (speaker: string | null, isFinal = false, utteranceId = "u") =>
    latch.resolve({ utteranceId, speaker, isFinal })
}

test.each([" GUEST ", "anonymous", "16778240", "", "\u00a0", null])(
  "the placeholder %j is replaced by the utterance's earlier name, until its final",
  (label) => {
    const shown = setUp()
    // The third call is for another utterance, so it can't borrow Ada's name. The fourth, a final,
    // still shows Ada and then forgets her, so the fifth gets its label back.
    const names = [shown(label), shown("Ada"), shown(label, false, "other"), shown(label, true), shown(label)]
    expect(names).toEqual([label, "Ada", label, "Ada", label])
  },
)

test.each(["Guest 2", "R2D2", " Ben "])("%j is a name, and replaces the earlier one", (name) => {
  const shown = setUp()
  expect([shown("Ada"), shown(name), shown(null)]).toEqual(["Ada", name, name])
})
