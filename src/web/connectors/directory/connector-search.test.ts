/*
 * Names match by characters in order, while helper texts need the query in one piece.
 */
import { expect, test } from "vitest"
import { filterConnectorCards } from "./connector-search.ts"

const CARDS = [
  { name: "Google Calendar", helperText: "Helps you Prepare for meetings." },
  { name: "Gong", helperText: "Earlier calls." },
]

// All letters of "lacg" occur in "Google Calendar", but not in that order.
test.each([
  ["  ", ["Google Calendar", "Gong"]],
  [" GCAL ", ["Google Calendar"]],
  ["lacg", []],
  ["prepare for", ["Google Calendar"]],
  ["earlier alls", []],
])("the query %j keeps %j", (query, names) => {
  expect(filterConnectorCards(CARDS, query).map(({ name }) => name)).toEqual(names)
})
