// @vitest-environment happy-dom
import { screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderAppHook, renderPage } from "#testing/render-app.tsx"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { useMessageExtras } from "./use-message-extras.tsx"

const used = (id: string, provider: string, resumesMessageId?: string): DisplayMessage => ({
  id,
  role: "assistant",
  content: id,
  resumesMessageId,
  toolCalls: [{ id, toolName: `mcp__${provider}__search`, args: null }],
})

test("a turn that waited for an approval shows its work once, above its first message", async () => {
  const messages = [used("asks", "hubspot"), used("resumes", "notion", "asks"), used("later", "linear")]
  const artifactExport = { exportArtifact: async () => {}, isExporting: () => false }
  const options = { threadId: "thread", exportConnectors: [], artifactExport }
  const { rerender, result } = await renderAppHook(
    (shown: ReadonlyArray<DisplayMessage>) => useMessageExtras({ ...options, messages: shown }),
    { props: messages },
  )
  const { renderSearchTraceForMessage: render } = result.current
  await renderPage(
    [...messages, used("pending-1", "slack")].map((message) => <p key={message.id}>{render(message)}</p>),
  )
  expect(screen.getAllByRole("button").map(({ textContent }) => textContent)).toEqual([
    "Checked HubSpot and Notion",
    "Checked Linear",
    "Checked Slack",
  ])

  // Otherwise each new message would render all the others.
  rerender([...messages, used("new", "slack")])
  expect(result.current.renderSearchTraceForMessage).toBe(render)
})
