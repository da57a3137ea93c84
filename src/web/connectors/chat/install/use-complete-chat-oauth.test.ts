// @vitest-environment happy-dom
import { expect, test } from "vitest"
import type { Fault } from "#local/backend/controls.ts"
import { MARA } from "#local/backend/world.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { useChatConnectionStatus } from "../use-chat-connection-status.ts"
import { useCompleteChatOAuth } from "./use-complete-chat-oauth.ts"

test("a completed install answers where to go and reads the chat status again; a refusal is a result", async () => {
  const { controls, result, world } = await renderAppHook(() => ({
    ...useCompleteChatOAuth(),
    chat: useChatConnectionStatus("slack"),
  }))
  const isInstalled = () => result.current.chat.status?.workspaceInstalled
  const completeWith = (fault: Omit<Fault, "path">) => {
    controls.addFault({ method: "POST", path: /chat\/connect\/complete\/slack/, ...fault })
    return result.current.completeConnection("slack", "code", "state")
  }
  world.chat.setBotInstalled(MARA.organizationId, false)
  expect(await completeWith({ refuse: { status: 500 } })).toMatchObject({ ok: false })
  await expect.poll(isInstalled).toBe(false)
  world.chat.setBotInstalled(MARA.organizationId, true)
  const body = { redirectTo: "/home" }
  expect(await completeWith({ refuse: { status: 200, body } })).toEqual({ ok: true, value: body })
  await expect.poll(isInstalled).toBe(true)
  expect(await completeWith({ drop: true })).toMatchObject({ ok: true })
})
