// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { renderPageHook } from "#testing/render-app.tsx"
import { connectToScript, frames } from "#testing/scripted-server.ts"
import { stopClock, until } from "#testing/time.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { useSuggestionHandlers } from "./use-suggestion-handlers.ts"

const suggestionOf = (botSessionId: string): DisplayMessage => ({
  id: botSessionId,
  role: "assistant",
  content: "",
  actions: [
    {
      type: "live_call_suggestion",
      suggestionId: `of-${botSessionId}`,
      category: "question",
      quotedContext: null,
      quotedSpeaker: null,
      botSessionId,
    },
  ],
})

const MESSAGES = ["first", "second", "latest"].map(suggestionOf)

test("the thumbs on a thread's earlier calls show, each read over a connection that is then closed", async () => {
  const pass = stopClock()
  const open = new Set<string>()
  await connectToScript(({ response, url }) => {
    const [, botSessionId = ""] = /sessions\/([^/]+)/.exec(url) ?? []
    open.add(botSessionId)
    response.on("close", () => open.delete(botSessionId))
    const row = { id: "", botSessionId, organizationId: "", entityId: `of-${botSessionId}`, entityType: "suggestion" }
    const said = { score: "thumbs_up", comment: null, userId: "mara", createdAt: "", langsmithFeedbackId: null }
    response.write(frames({ type: "feedback", data: { ...row, ...said } }))
  })
  const options = { sessionId: "latest", isLive: false, messages: MESSAGES, send: () => true }
  const { result } = await renderPageHook(() => useSuggestionHandlers(options))
  const rated = () => [...result.current.liveCallSuggestionFeedback.keys()].toSorted()
  await until(() => rated().join() === "of-latest,of-second")
  expect([...open].toSorted()).toEqual(["latest", "second"])
  await pass(2000)
  await until(() => rated().includes("of-first"))
  await pass(2000)
  await until(() => open.size === 1)
})
