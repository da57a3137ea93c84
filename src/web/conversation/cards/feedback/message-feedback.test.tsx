// @vitest-environment happy-dom
import { cleanup, fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { toastText } from "#testing/toasts.ts"
import { installClipboard } from "#web/connectors/oauth/popup.fixture.ts"
import { button, companionCard } from "../cards.fixture.ts"
import { InCallPromptCard } from "../in-call/in-call-prompt-card.tsx"
import { MessageFeedback } from "./message-feedback.tsx"

/**
 * Picks a thread of the signed-in test user with more than one message, and its first assistant
 * reply, so the ids name a message that the backend knows and can store a rating for.
 */
const storedReply = async () => {
  const backend = await connectToLocalBackend()
  const thread = backend.world.threads.all.find(({ messages, ownerId }) => ownerId === MARA.id && messages.length > 1)!
  const messageId = thread.messages.find(({ role }) => role === "assistant")!.id
  return { backend, ids: { messageId, threadId: thread.id } }
}

const isPressed = (name: string) => button(name).getAttribute("aria-pressed") === "true"

test("A rating shows at once, is read when its message is hovered after a reload, and comes back when a change can't be saved", async () => {
  const { backend, ids } = await storedReply()
  const view = (
    <div className="group/message">
      <MessageFeedback {...ids} content="Hello" />
    </div>
  )
  await renderApp(view, { backend })
  fireEvent.click(button("Thumbs up"))
  // Checked without waiting, so the pressed thumb is the optimistic value, and both thumbs are
  // locked while the write runs.
  expect([isPressed("Thumbs up"), button("Thumbs down").disabled]).toEqual([true, true])
  // The thumbs unlock when the write has ended, so the rating is stored before the view is torn
  // down.
  await until(() => !button("Thumbs down").disabled)

  cleanup()
  // The same backend serves the second render, which lets it read back what the first one saved.
  await renderApp(view, { backend })
  // The event bubbles from the button to the group/message element, whose listener starts the read
  // of the stored rating.
  fireEvent.pointerOver(button("Copy message"))
  await until(() => isPressed("Thumbs up"))
  // Added after the stored rating has been read, so it is the next write that fails.
  backend.controls.addFault({ path: "/api/v1/feedback", refuse: { status: 500 } })
  fireEvent.click(button("Thumbs down"))
  expect([isPressed("Thumbs up"), isPressed("Thumbs down")]).toEqual([false, true])
  await until(() => !button("Thumbs down").disabled)
  // The old rating is back and no toast appeared: the failure stays silent.
  expect([isPressed("Thumbs up"), isPressed("Thumbs down"), toastText()]).toEqual([true, false, null])
})

test("A message that isn't stored yet can be copied, but not rated", async () => {
  const [events, copied] = [recordAnalytics(), installClipboard()]
  const { controls } = await renderApp(<MessageFeedback messageId="pending-1" threadId="t" content="Hello" />)
  const advance = stopClock()
  // The thumb isn't disabled here; the click reaches submitFeedback, which drops it because a
  // pending message has no stored ids.
  fireEvent.click(button("Thumbs up"))
  expect(isPressed("Thumbs up")).toBe(false)

  const copyIcon = () => button("Copy message").querySelector("svg")!.dataset["icon"]
  fireEvent.click(button("Copy message"))
  await until(() => copyIcon() === "ph:check")
  expect(screen.getByText("Copied").closest("[aria-live=polite]")).not.toBeNull()
  await advance(2000)
  // The empty request list shows that neither a read nor a write went out for the pending message.
  expect([copyIcon(), copied, controls.requestsTo(/feedback/)]).toEqual(["ph:copy", ["Hello"], []])
  expect(events).toEqual([["feedback.copy.clicked", { messageId: "pending-1", threadId: "t" }]])
})

test("The thumbs of an in-call card rate its message, and can't withdraw the rating", async () => {
  const { backend, ids } = await storedReply()
  await renderApp(<InCallPromptCard {...ids} action={companionCard()} content="Say this" />, { backend })
  fireEvent.click(button("Bad suggestion"))
  await until(() => !button("Bad suggestion").disabled)
  // The card has no way to withdraw a rating, so a click on the pressed thumb must leave it as it
  // is.
  fireEvent.click(button("Bad suggestion"))
  expect([isPressed("Bad suggestion"), button("Bad suggestion").disabled]).toEqual([true, false])
  const sent = backend.controls.requestsTo("/api/v1/feedback").map(({ body }) => JSON.parse(body))
  // Two clicks, one request: the second click sent nothing.
  expect(sent).toEqual([{ ...ids, rating: "negative" }])
})
