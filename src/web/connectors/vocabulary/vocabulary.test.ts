import { expect, test } from "vitest"
import { connectorDisplay, connectorDisplayByLabel } from "./connector-display.ts"
import { mcpToolBareName, providersUsed, toolProviderAmong } from "./tool-provider.ts"

test.each([
  ["mcp__notion__search", [], "notion", "search"],
  ["mcp__drive__read__all", [], "drive", "read__all"],
  ["mcp__notion", [], null, "notion"],
  ["web__search", [], null, "web__search"],
  ["chat_search", [], "slack", "chat_search"],
  ["list_events", ["microsoft-outlook", "google-calendar"], "google-calendar", "list_events"],
  ["list_events", ["microsoft-outlook"], "microsoft-outlook", "list_events"],
  ["list_events", ["notion"], "calendar", "list_events"],
])("the tool %s, with %j connected, is served by %s and called %s", (name, connected, provider, bareName) => {
  expect([toolProviderAmong(name, connected), mcpToolBareName(name)]).toEqual([provider, bareName])
})

test("a message's connectors are listed once each, sources first", () => {
  const tools = ["mcp__gong__ask_deal", "get_event", "web_search", "mcp__drive__search_files"]
  expect(providersUsed(["drive", "microsoft-outlook", "drive"], tools)).toEqual(["drive", "microsoft-outlook", "gong"])
})

test("a connector is found by id or label, and an unlisted one shows its own name with a link icon", () => {
  expect(connectorDisplay("letterai")).toEqual({ label: "Letter AI", icon: "orvo-connectors:letterai" })
  expect(connectorDisplayByLabel("Google Calendar").icon).toBe("logos:google-calendar")
  const unlisted = { label: "constructor", icon: "ph:link" }
  expect([connectorDisplay("constructor"), connectorDisplayByLabel("constructor")]).toEqual([unlisted, unlisted])
})
