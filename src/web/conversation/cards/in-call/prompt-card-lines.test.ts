/*
 * Pins down the wording of the meta line and the splitting of quoted source lines, through tables
 * of input and expected result.
 */
import { expect, test } from "vitest"
import { companionMetaLine, splitQuotedLine } from "./prompt-card-lines.ts"

test.for([
  ["catch_up", 0.5, null, "Just started"],
  ["next_move", 1, "", "1 minute in"],
  ["next_move", 12, "Pricing", "12 minutes in · On: Pricing"],
  ["turn_ask", 12, "Pricing", undefined],
] as const)("The meta line of %s after %d minutes", ([kind, elapsedMinutes, agendaItemText, line]) => {
  expect(companionMetaLine(kind, { elapsedMinutes, agendaItemText })).toBe(line)
})

// Inner quotes stay in the text, and a line without quotes comes back whole, with no speaker.
test.for([
  ["Ada: “Is it safe?”", { speaker: "Ada", text: "Is it safe?" }],
  ['Ada: "He said: "no""', { speaker: "Ada", text: 'He said: "no"' }],
  ["Ada: is it safe?", { text: "Ada: is it safe?" }],
] as const)("A source line is split into speaker and text: %s", ([line, split]) => {
  expect(splitQuotedLine(line)).toEqual(split)
})
