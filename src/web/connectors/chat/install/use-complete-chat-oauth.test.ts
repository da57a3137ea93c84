// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { renderAppHook } from "#testing/render-app.tsx"
import { ChatGroup } from "#web/api/chat/chat-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { CHAT_STATUS_KEYS, useCompleteChatOAuth } from "./use-complete-chat-oauth.ts"

const statusQuery = ApiClient.query(ChatGroup, "getChatConnectionStatus", {
  path: { provider: "slack" },
  reactivityKeys: CHAT_STATUS_KEYS,
})

test("a completed install answers where to go and reads the chat status again; a refusal is a result", async () => {
  const { controls, result } = await renderAppHook(() => ({ ...useCompleteChatOAuth(), ...useQuery(statusQuery) }))
  const reads = () => controls.requestsTo(/chat\/status/).filter(({ method }) => method === "GET").length
  const completeWith = (status: number, body: unknown) => {
    controls.addFault({ method: "POST", path: /chat\/connect\/complete\/slack/, refuse: { status, body } })
    return result.current.completeConnection("slack", "code", "state")
  }
  await expect.poll(reads).toBe(1)
  expect(await completeWith(500, {})).toMatchObject({ ok: false })
  expect(await completeWith(200, { redirectTo: "/home" })).toEqual({ ok: true, value: { redirectTo: "/home" } })
  await expect.poll(reads).toBe(2)
})
