import { Stream } from "effect"
import type { SendAgentMessageRequest } from "#web/api/agent/agent-requests.ts"
import { connectWeb, run } from "../web-client.fixture.ts"
import { MARA } from "../world.ts"
import { INSTANT } from "./turns/switches.ts"

/** Starts a backend whose assistant answers without delay, with an empty thread of Mara's. */
export const connectAssistant = async () => {
  const connection = await connectWeb()
  const { api, world } = connection
  const { switches } = world.assistant
  switches.pace = INSTANT
  const thread = world.threads.add({ ownerId: MARA.id, title: "A thread" })
  const send = (content: string, rest: Partial<SendAgentMessageRequest> = {}) =>
    Stream.unwrap(api.agent.sendAgentMessage({ payload: { threadId: thread.id, content, ...rest } }))
  /** Sends a message, and returns the stored reply. */
  const ask = async (content: string, rest: Partial<SendAgentMessageRequest> = {}) => {
    await run(Stream.runDrain(send(content, { userTimezone: "UTC", ...rest })))
    return world.threads.all.find(({ id }) => id === (rest.threadId ?? thread.id))!.messages.at(-1)!
  }
  return { ...connection, switches, thread, params: { id: thread.id }, send, ask }
}
