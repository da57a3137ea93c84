/*
 * Checks which stored records become display messages and how their lists are normalised. Each
 * case overrides some fields of a complete assistant record, decodes it with the real schema and
 * converts it, so what the schema drops is tested together with the filters.
 */
import { Schema } from "effect"
import { expect, test } from "vitest"
import { MessageWire } from "#web/api/threads/message.ts"
import { toDisplayMessages } from "./display-message.ts"

const displayed = (fields: object) =>
  toDisplayMessages([
    Schema.decodeUnknownSync(MessageWire)({
      id: "m1",
      organizationId: "o1",
      threadId: "t1",
      role: "assistant",
      content: "Hello",
      modality: "text",
      artifactIds: null,
      sourceRefs: null,
      toolCalls: null,
      actions: null,
      attachments: null,
      createdAt: "2026-03-04T09:05:00.000Z",
      ...fields,
    }),
  ])

const question = { prompt: "Which deal?", options: ["Ostrel"] }
const QUESTIONS = { type: "question_sequence", questions: [question, question] }
/**
 * Unlike questions, a link asks nothing, so it can't keep a blank message on screen.
 */
const LINK = { type: "link_action", label: "Open", targetKind: "route", targetValue: "/home" }

// The malformed questions have a type that would keep the message, but decoding drops them before
// the filter looks.
test.each([
  ["a system message", { role: "system" }, 1],
  ["a tool message", { role: "tool" }, 0],
  ["blank text", { content: " \n" }, 0],
  ["blank text with questions", { content: "", actions: [QUESTIONS] }, 1],
  ["blank text with only a link", { content: "", actions: [LINK] }, 0],
  ["blank text with malformed questions", { content: "", actions: [{ type: "question_sequence" }] }, 0],
])("whether %s is shown", (_name, fields, count) => {
  expect(displayed(fields)).toHaveLength(count)
})

test("unknown actions are dropped, and empty lists become null", () => {
  const unknown = { type: "hologram" }
  expect(displayed({ actions: [unknown, LINK] })[0]!.actions).toMatchObject([LINK])
  // The only action goes in decoding, so the list is empty by the time it is converted.
  expect(displayed({ actions: [unknown], artifactIds: [], sourceRefs: [], toolCalls: [] })).toMatchObject([
    { actions: null, artifactIds: null, sourceRefs: null, toolCalls: null, agendaRef: undefined },
  ])
})
