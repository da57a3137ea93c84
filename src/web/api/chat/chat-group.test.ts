import { Effect } from "effect"
import { expect, test } from "vitest"
import { serve } from "#local/backend/serving.ts"
import { ApiClient } from "../client/api-client.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { answer, connectToScript } from "#testing/scripted-server.ts"
import { ChatRateLimited } from "./chat-errors.ts"
import { ChatGroup } from "./chat-group.ts"

const path = { provider: "slack" } as const

test("the channel list's flag is sent as text, and only when it is given", async () => {
  const { requests } = await connectToScript(answer(200, []))
  for (const includeNonMember of [undefined, true, false]) {
    await Effect.runPromise(ApiClient.call(ChatGroup, "listChatChannels", { path, urlParams: { includeNonMember } }))
  }
  expect(requests.map(({ url }) => url.split("?")[1])).toEqual([
    undefined,
    "includeNonMember=true",
    "includeNonMember=false",
  ])
})

test("a message within the limit is sent, and a rate limit error says when to retry", async () => {
  const retryAfter = new Date(60_000)
  const handlers = serve(ChatGroup, () => ({
    sendUserInitiatedChatMessage: () => Effect.fail(new ChatRateLimited({ message: "Later", retryAfter })),
  }))
  await connectToLocalBackend({ handlers: [handlers] })
  const send = (length: number) =>
    ApiClient.mutation(
      ChatGroup,
      "sendUserInitiatedChatMessage",
    )({
      path,
      payload: { title: "", body: "b".repeat(length), appUrl: null, destination: { type: "dm", channelId: null } },
    })
  await expect(send(50_000)).rejects.toMatchObject({ _tag: "ChatRateLimited", retryAfter })
  await expect(send(50_001)).rejects.toMatchObject({ _tag: "ParseError" })
})
