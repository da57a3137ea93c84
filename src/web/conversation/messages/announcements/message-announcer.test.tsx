// @vitest-environment happy-dom
import { render } from "@testing-library/react"
import { expect, test } from "vitest"
import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import type { ArtifactListItem } from "#web/api/artifacts/artifact.ts"
import { type DisplayMessage, NOTICE_PREFIX } from "#web/threads/messages/display-message.ts"
import { actionCard, approvalRequest, companionCard, liveSuggestion } from "../../cards/cards.fixture.ts"
import { MessageAnnouncer } from "./message-announcer.tsx"
import { messageSpeech } from "./message-speech.ts"

const reply = (content: string, fields: Partial<DisplayMessage> = {}): DisplayMessage => ({
  id: content,
  role: "assistant",
  content,
  ...fields,
})

const QUESTIONS: ConversationalAction = {
  type: "question_sequence",
  questions: [
    { prompt: "Which deal?", options: ["Ostrel"] },
    { prompt: "When?", options: ["Today"] },
  ],
}

test.each<[string, ReadonlyArray<ConversationalAction>, string]>([
  ["**Two** [calls](https://a.example):\n- 9 AM\n- noon  \n  sharp", [], "Two calls:\n9 AM\nnoon\nsharp"],
  ["| Plan | Seats |\n|---|---|\n| `Team`<br>yearly | 40 |", [], "Plan, Seats\nTeam\nyearly, 40"],
  ["Tell me more.", [QUESTIONS], "Tell me more.\nQuestion 1 of 2: Which deal?"],
  ["", [approvalRequest()], "Orvo wants to add a note in HubSpot"],
  ["", [approvalRequest({ status: "completed" })], ""],
  ["Here.", [actionCard()], "Here.\nConnect your calendar"],
  ["It pays for itself.", [liveSuggestion()], "Objection\nIt pays for itself."],
  ["", [companionCard()], ""],
])("%j is read out as its words and what its cards are about", (content, actions, speech) => {
  expect(messageSpeech(reply(content, { actions }))).toBe(speech)
})

test("only what arrives in an open thread is read out, and a document once its name is known", () => {
  const plan = { id: "plan", kind: "document", label: "Plan" } as ArtifactListItem
  const messages = [reply("Old", { artifactIds: ["old"] }), reply("Question", { role: "user" })]
  const draw = (shown: ReadonlyArray<DisplayMessage>, artifacts: ReadonlyArray<ArtifactListItem> = []) => (
    <MessageAnnouncer
      messages={shown}
      messagesLoading={shown.length === 0}
      artifactMap={new Map(artifacts.map((artifact) => [artifact.id, artifact]))}
    />
  )
  const { container, rerender } = render(draw([]))
  rerender(draw(messages))
  rerender(draw(messages, [{ ...plan, id: "old" }]))
  const older = reply("An older page")
  rerender(draw([older, ...messages]))
  rerender(draw([older, ...messages.slice(1)])) // A card that the user has closed.
  expect(container.textContent).toBe("")
  rerender(draw([...messages, reply("New", { id: "pending-1" })]))
  expect(container.textContent).toBe("")
  rerender(draw([...messages, reply("Still connecting", { id: `${NOTICE_PREFIX}1` })]))
  const answered = [...messages, reply("New", { artifactIds: ["plan"] })]
  rerender(draw(answered))
  rerender(draw(answered, [plan]))
  expect([...container.querySelectorAll("p")].map(({ textContent }) => textContent)).toEqual([
    "Still connecting",
    "New",
    "Plan is ready",
  ])
})
