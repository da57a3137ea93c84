const SEPARATOR = "__"

/** A connector's tool is named `mcp__<provider>__<tool>`. */
export const MCP_TOOL_PREFIX = `mcp${SEPARATOR}`

export const CALENDAR_TOOL_NAMES: ReadonlyArray<string> = [
  "get_calendar_meetings",
  "list_events",
  "get_event",
  "search_events",
  "list_calendars",
]

const CALENDAR_PROVIDERS = ["google-calendar", "microsoft-outlook"]

const splitToolName = (name: string): { readonly provider: string | null; readonly bareName: string } => {
  if (!name.startsWith(MCP_TOOL_PREFIX)) return { provider: null, bareName: name }
  const rest = name.slice(MCP_TOOL_PREFIX.length)
  const end = rest.indexOf(SEPARATOR)
  if (end === -1) return { provider: null, bareName: rest }
  return { provider: rest.slice(0, end), bareName: rest.slice(end + SEPARATOR.length) }
}

export const mcpToolProvider = (name: string): string | null => splitToolName(name).provider

export const mcpToolBareName = (name: string): string => splitToolName(name).bareName

/** The connector that served a tool call. A calendar tool's name doesn't say which calendar, so `connected` decides. */
export const toolProviderAmong = (name: string, connected: ReadonlyArray<string>): string | null => {
  if (CALENDAR_TOOL_NAMES.includes(name)) return CALENDAR_PROVIDERS.find((id) => connected.includes(id)) ?? "calendar"
  return name === "chat_search" ? "slack" : mcpToolProvider(name)
}

export const toolProvider = (name: string): string | null => toolProviderAmong(name, [])

/** The connectors that a message drew on, each once: those of its sources, then those of its tool calls. */
export const providersUsed = (
  sourceProviders: ReadonlyArray<string>,
  toolNames: ReadonlyArray<string>,
): ReadonlyArray<string> => [
  ...new Set([...sourceProviders, ...toolNames.flatMap((name) => toolProviderAmong(name, sourceProviders) ?? [])]),
]
