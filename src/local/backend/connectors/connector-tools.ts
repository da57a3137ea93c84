/*
 * Defines the tools that each connector offers. Some providers have their own list, and the others
 * get four generic tools with the provider's label in the descriptions. `toolsOf` picks the list
 * and removes the tools that change data where the provider's configuration doesn't permit them.
 */
import { CONNECTOR_PROVIDER_LABELS, type ConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import type { ProviderConfig } from "#web/api/connectors/provider-config.ts"
import type { ToolGroup } from "#web/api/connectors/tool-policy.ts"

export interface Tool {
  /**
   * Connections store the user's policies under this name, so renaming a tool returns it to its
   * default policy.
   */
  readonly name: string
  /**
   * Sets the default policy: "read_only" tools are allowed, others need approval. Moving a tool to
   * another group also makes an earlier "always_allow" need approval again.
   */
  readonly group: ToolGroup
  readonly description: string
}

const tool = (name: string, group: ToolGroup, description: string): Tool => ({ name, group, description })

const FILE_TOOLS = [
  tool("search_files", "read_only", "Search files by name and content."),
  tool("list_recent_files", "read_only", "List the files that changed most recently."),
  tool("read_file_content", "read_only", "Read the text of a file."),
  tool("create_file", "write", "Create a new file."),
]

const MAIL_TOOLS = [
  tool("search_messages", "read_only", "Search your mailbox."),
  tool("get_thread", "read_only", "Read a whole conversation."),
  tool("create_draft", "write", "Save a draft for you to send."),
]

/**
 * The order is visible to callers, since `toolsOf` keeps it. The policy test for HubSpot compares
 * the five results by position.
 */
const CRM_TOOLS = [
  tool("search_records", "read_only", "Search deals, companies and contacts."),
  tool("get_record", "read_only", "Read a record and its activity."),
  tool("create_note", "write", "Log a note on a record."),
  tool("update_record", "write", "Change the fields of a record."),
  tool("delete_record", "delete", "Delete a record."),
]

/**
 * Providers that aren't listed fall back to the generic tools. An empty list wouldn't, because the
 * fallback applies only to a missing entry. Some providers share one array, so a change to
 * `CRM_TOOLS` affects both HubSpot and Salesforce.
 */
const OWN_TOOLS: Partial<Record<ConnectorProvider, ReadonlyArray<Tool>>> = {
  drive: [...FILE_TOOLS, tool("update_doc", "write", "Edit a document in place.")],
  onedrive: FILE_TOOLS,
  gmail: MAIL_TOOLS,
  outlook: MAIL_TOOLS,
  hubspot: CRM_TOOLS,
  salesforce: CRM_TOOLS,
  slack: [
    tool("search_messages", "read_only", "Search the channels that you belong to."),
    tool("read_thread", "read_only", "Read a message and its replies."),
    tool("slack_send_message", "write", "Post a message in your name."),
  ],
  notion: [
    tool("notion-search", "read_only", "Search pages and databases."),
    tool("notion-list-recent-pages", "read_only", "List the pages that changed most recently."),
    tool("notion-fetch", "read_only", "Read a page."),
    tool("notion-create-pages", "write", "Create pages."),
  ],
}

/**
 * With the label "Clay", the first description reads "Search Clay."
 */
const genericTools = (name: string) => [
  tool("search", "read_only", `Search ${name}.`),
  tool("get_item", "read_only", `Read one item from ${name}.`),
  tool("create_item", "write", `Create an item in ${name}.`),
  tool("delete_item", "delete", `Delete an item from ${name}.`),
]

/** Simulates the list of tools that the connector's MCP server returns. */
export const toolsOf = ({ mutatingToolsPermitted, provider }: ProviderConfig): ReadonlyArray<Tool> =>
  (OWN_TOOLS[provider] ?? genericTools(CONNECTOR_PROVIDER_LABELS[provider])).filter(
    ({ group }) => mutatingToolsPermitted || group === "read_only",
  )

/**
 * These names are kept apart from the lists above, so `toolsOf` doesn't return them as usable
 * tools.
 */
export const OVERSIZED_TOOLS: Partial<Record<ConnectorProvider, ReadonlyArray<string>>> = {
  hubspot: ["batch_update_records"],
}
