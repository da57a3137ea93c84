import { expect, test } from "vitest"
import type { AgendaTopic } from "#web/api/agendas/meeting-agenda.ts"
import { panelAgendaLayout, panelAgendaRows } from "./panel-agenda-layout.ts"

/** An upper-case letter is a covered topic. */
const agendaOf = (letters: string, focus: string | null) => ({
  focusTopicId: focus,
  topics: [...letters].map((letter) => ({ id: letter, covered: letter !== letter.toLowerCase() }) as AgendaTopic),
})

test.each([
  ["abcd", "b", "bc|da"],
  ["aBCd", "B", "da|BC"],
  ["abCD", "D", "ab|CD"],
  ["Abc", null, "bc|A"],
  ["aBC", "gone", "a|BC"],
  ["ABC", "B", "AB|C"],
  ["A", null, "A|"],
])("the agenda %s with %s in focus begins with the rows %s", (letters, focus, rows) => {
  const { head, tail } = panelAgendaRows(panelAgendaLayout(agendaOf(letters, focus)))
  expect([head, tail].map((topics) => topics.map(({ id }) => id).join("")).join("|")).toBe(rows)
})
