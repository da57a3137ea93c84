import { cleanup } from "@testing-library/react"
import { onTestFinished } from "vitest"
import { runTurn } from "#local/backend/assistant/turns/run-turn.ts"
import { INSTANT } from "#local/backend/assistant/turns/switches.ts"
import type { Thread } from "#local/backend/threads/thread-store.ts"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { MessageCards, type MessageCardsProps } from "./message-cards.tsx"
// Loaded here, so that no test waits for a card's code to be compiled.
import "./automation/automation-offer-card.tsx"
import "./automation/run-retry-card.tsx"
import "./connector/connector-suggestion-card.tsx"

/** A local backend whose assistant has answered `prompt` in a new thread of Mara's. */
export const askForCards = async (prompt: string) => {
  const backend = await connectToLocalBackend()
  const { controls, world } = backend
  world.assistant.switches.pace = INSTANT
  world.automations.queueMs = 0
  onTestFinished(() => sessionStorage.clear())
  const thread = world.threads.add({ ownerId: MARA.id, title: "Cards" })
  await runTurn(world, thread, { content: prompt })

  /** A fresh page, as after a reload, with the cards of a thread's message as the backend holds them now. */
  const loadPage = async (props: Partial<MessageCardsProps> = {}, of: Thread = thread) => {
    cleanup()
    const { actions, content, id } = of.messages.findLast((message) => message.actions?.length)!
    const message = { actions: actions!, messageId: id, threadId: of.id, promptCardContent: content }
    const view = (next = {}) => <MessageCards keyPrefix={id} {...message} {...props} {...next} />
    const page = await renderApp(view(), { backend })
    return { ...page, ...message, change: (next: Partial<MessageCardsProps>) => page.rerender(view(next)) }
  }
  return { backend, controls, world, loadPage }
}
