// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { configurePage } from "#testing/page.ts"
import { renderPage } from "#testing/render-app.tsx"
import { installClipboard } from "../oauth/popup.fixture.ts"
import { AssistantsPane } from "./assistants-pane.tsx"

const copyButton = async (url: string) => {
  configurePage({ MCP_SERVER_URL: url })
  await renderPage(<AssistantsPane />)
  fireEvent.click(screen.getByText("Other MCP clients"))
  return screen.getByRole<HTMLButtonElement>("button", { name: "Copy" })
}

test("the MCP endpoint is copied without the spaces around it", async () => {
  const copied = installClipboard()
  fireEvent.click(await copyButton(" https://mcp.orvo.test/mcp "))
  await screen.findByText("Copied")
  expect(copied).toEqual(["https://mcp.orvo.test/mcp"])
})

test("without an endpoint there is nothing to copy", async () => {
  expect((await copyButton("")).disabled).toBe(true)
})
