import { connectorLabel } from "#web/connectors/vocabulary/connector-label.ts"
import { CALENDAR_TOOL_NAMES, mcpToolBareName, toolProviderAmong } from "#web/connectors/vocabulary/tool-provider.ts"

/** By the tool's name without its connector's prefix. */
export const TOOL_LABELS: Readonly<Record<string, string>> = {
  slack_search_public: "Search public messages",
  slack_search_public_and_private: "Search messages",
  slack_search_channels: "Search channels",
  slack_search_users: "Search people",
  slack_search_emojis: "Search emoji",
  slack_read_channel: "Read channel",
  slack_read_thread: "Read thread",
  slack_read_canvas: "Read canvas",
  slack_read_file: "Read file",
  slack_list_channel_members: "List channel members",
  slack_send_message: "Send message",
  slack_send_message_draft: "Draft message",
  slack_schedule_message: "Schedule message",
  slack_add_reaction: "Add reaction",
  slack_create_canvas: "Create canvas",
  slack_update_canvas: "Update canvas",
  search_files: "Search files",
  list_recent_files: "List recent files",
  read_file_content: "Read file",
  create_file: "Create file",
  copy_file: "Copy file",
  get_file_metadata: "Read file details",
  get_file_permissions: "Read file access",
  read_doc: "Read document",
  get_values: "Read sheet values",
  get_spreadsheet: "Read sheet layout",
  read_presentation: "Read deck",
  read_slide_page: "Read slide",
  update_doc: "Edit document",
  update_spreadsheet: "Edit spreadsheet",
  update_values: "Write cells",
  update_formulas: "Write formulas",
  insert_dimension: "Insert rows or columns",
  update_presentation: "Edit deck",
  search_threads: "Search email",
  get_thread: "Read email thread",
  create_draft: "Draft email",
  list_drafts: "List drafts",
}

const toolLabelOf = (toolName: string): string | undefined => {
  if (toolName === "chat_search") return "Search messages and files"
  if (CALENDAR_TOOL_NAMES.includes(toolName)) return "Check calendar"
  const bareName = mcpToolBareName(toolName)
  return Object.hasOwn(TOOL_LABELS, bareName) ? TOOL_LABELS[bareName] : undefined
}

/** A step of the trace: its words, and the connector whose logo it carries. */
export const toolCallDisplay = (toolName: string, providers: ReadonlyArray<string>) => {
  const provider = toolProviderAmong(toolName, providers)
  return { provider, label: toolLabelOf(toolName) ?? (provider ? connectorLabel(provider) : "Tool call") }
}
