// @vitest-environment happy-dom
import { screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderPage, renderPageHook } from "#testing/render-app.tsx"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { useSearchTraces } from "./use-search-traces.tsx"

const used = (id: string, provider: string, resumesMessageId?: string): DisplayMessage => ({
  id,
  role: "assistant",
  content: id,
  resumesMessageId,
  toolCalls: [{ id, toolName: `mcp__${provider}__search`, args: null }],
})

test("a turn that waited for an approval shows its work once, above its first message", async () => {
  const messages = [used("asks", "hubspot"), used("resumes", "notion", "asks"), used("later", "linear")]
  const { rerender, result } = await renderPageHook(useSearchTraces, { props: messages })
  const render = result.current
  const shown = [...messages, used("pending-1", "slack")]
  await renderPage(shown.map((message) => <p key={message.id}>{render(message)}</p>))
  expect(screen.getAllByRole("button").map(({ textContent }) => textContent)).toEqual([
    "Checked HubSpot and Notion",
    "Checked Linear",
    "Checked Slack",
  ])

  // Otherwise each new message would render all the others.
  rerender([...messages, used("new", "slack")])
  expect(result.current).toBe(render)
})
