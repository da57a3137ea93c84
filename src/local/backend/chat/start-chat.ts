/*
 * Fills the chat workspace of Mara's organization, connects her, and subscribes to summary events.
 * Each event makes deliverSummary look up the call and its owner, and send the owner a message
 * with a link to the call's thread, if it has one.
 */
import { isPractice, UNTITLED_CALL } from "../calls/call.ts"
import { connectWithAllScopes } from "../connectors/connector-seed.ts"
import { APP_ORIGIN } from "../hosts.ts"
import type { SeededPeople, World } from "../world.ts"
import { deliverToChat } from "./chat-delivery.ts"
import { newChannel } from "./chat-store.ts"

const deliverSummary = (world: World, callId: string): void => {
  const { summary } = world.companion.of(callId)
  const call = world.calls.all().find(({ id }) => id === callId)
  const owner = call && world.people.byId.get(call.ownerId)
  // Events are published for each change of status, so a pending summary arrives here too and must
  // not be delivered. Practice calls and calls whose owner isn't found are also left out.
  if (summary?.status !== "ready" || !owner || isPractice(call)) return
  const text = { title: call.title ?? UNTITLED_CALL, body: summary.content }
  const appUrl = call.threadId && `${APP_ORIGIN}/threads/${call.threadId}`
  deliverToChat(world, owner, { ...text, appUrl, category: "call_summary" }, `summary:${callId}`)
}

/** Connects Mara to Slack for direct messages. The bot isn't installed, so that a user can try that. */
export const startChat = (world: World, { mara }: SeededPeople): void => {
  const workspace = world.chat.workspaceOf(mara.organizationId)
  workspace.name = "Halvorn"
  workspace.channels.push(
    ...["sales", "deal-desk", "deal-vessim-freight", "deal-pellowby", "product-feedback"].map((name) =>
      newChannel(name),
    ),
    newChannel("sales-leadership", true),
  )
  connectWithAllScopes(world.connectors, mara, "slack")
  world.on("summary", ({ sessionId }) => deliverSummary(world, sessionId))
}
