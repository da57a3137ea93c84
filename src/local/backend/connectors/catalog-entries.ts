/*
 * Builds the catalog entry that describes a connector to the user before it is connected. The
 * wording and icon come from a fixed table, the name from the shared labels, and the requirements
 * from the provider's configuration. Details that don't apply to a provider become null, so an
 * entry has the same fields for every provider.
 */
import { CONNECTOR_PROVIDER_LABELS, type ConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import type { DataSourceCatalogEntry } from "#web/api/connectors/data-source-catalog.ts"
import type { ProviderConfig } from "#web/api/connectors/provider-config.ts"

/**
 * The record type demands a row for each provider, so adding a provider without one fails the type
 * check. In a row, the icon comes before the helper text; both are strings, so swapping them would
 * go unnoticed by the compiler.
 */
const LISTINGS: Readonly<Record<ConnectorProvider, readonly [icon: string, helperText: string]>> = {
  notion: ["logos:notion-icon", "Find pages and write summaries to your team space."],
  hubspot: ["orvo-connectors:hubspot-icon", "Look up deals and contacts, and log next steps."],
  gmail: ["logos:google-gmail", "Search your mail and draft follow-ups from your own address."],
  drive: ["logos:google-drive", "Search your files and save documents to your Drive."],
  outreach: ["orvo-connectors:outreach", "Check where a prospect stands in a sequence."],
  zoom: ["logos:zoom", "Search the recordings and summaries of your meetings."],
  seismic: ["orvo-connectors:seismic", "Find the approved deck or one-pager for a deal."],
  teams: ["logos:microsoft-teams", "Read the chats and channels that you belong to."],
  outlook: ["vscode-icons:file-type-outlook", "Search your mail and draft replies."],
  onedrive: ["logos:microsoft-onedrive", "Search your files and save documents to OneDrive."],
  salesforce: ["logos:salesforce", "Read accounts and keep opportunities up to date."],
  egnyte: ["orvo-connectors:egnyte", "Search the files that your company shares."],
  apollo: ["orvo-connectors:apollo", "Research people and companies before you reach out."],
  intercom: ["logos:intercom-icon", "See what a customer has asked your support team."],
  atlassian: ["logos:atlassian", "Search Confluence pages and Jira issues."],
  slack: ["logos:slack-icon", "Read the channels that you belong to and send messages."],
  trumpet: ["orvo-connectors:trumpet", "See how buyers use your digital sales rooms."],
  linear: ["orvo-connectors:linear", "Check open issues before you promise a date."],
  gamma: ["orvo-connectors:gamma", "Read your presentations and generate new ones."],
  clay: ["orvo-connectors:clay", "Enrich contacts and accounts."],
  glean: ["orvo-connectors:glean", "Search everything that your company knows."],
  highspot: ["orvo-connectors:highspot", "Find plays and content for each stage of a deal."],
  consensus: ["orvo-connectors:consensus", "Share product demos and see who watched them."],
  letterai: ["orvo-connectors:letterai", "Draw on your team's enablement material."],
  slite: ["orvo-connectors:slite", "Search and write your team's notes."],
  zoominfo: ["orvo-connectors:zoominfo", "Look up companies, contacts and buying signals."],
  gong: ["orvo-connectors:gong", "Ask about earlier calls with an account."],
  highlevel: ["orvo-connectors:highlevel", "Work with contacts, conversations and pipelines."],
  document360: ["orvo-connectors:document360", "Answer from your product's knowledge base."],
  nooks: ["orvo-connectors:nooks", "Review calls, tasks and sequences."],
  fathom: ["orvo-connectors:fathom", "Search the notes of your recorded meetings."],
  crayon: ["orvo-connectors:crayon", "Bring battlecards into a competitive deal."],
}

/**
 * The second step says "below", so it relies on the redirect URL being shown under these steps.
 * The provider's name appears only in the first step.
 */
const credentialSteps = (name: string) => [
  `In ${name}, open the admin settings and create an OAuth application named Orvo`,
  "Enter the redirect URL below as the application's redirect URI",
  "As an admin of your team in Orvo, save the application's Key and Secret here",
]

/**
 * Three kinds of instance scope give three results. Without a scope, `requiresInstance` is false
 * and the label, placeholder and options are null. With a "choice" scope, the options are listed.
 * With another scope, an instance is required but `instanceOptions` stays null, which tells the
 * reader that there is no list to choose from.
 */
export const catalogEntryOf = (config: ProviderConfig): DataSourceCatalogEntry => {
  const { instanceScope: scope, provider } = config
  const name = CONNECTOR_PROVIDER_LABELS[provider]
  const [icon, helperText] = LISTINGS[provider]
  // Only the value "required" counts. It decides four fields together: a provider labelled "Nooks"
  // would get true, "Nooks application credentials", "Nooks's admin settings" and the three steps,
  // while any other value gives false and three nulls.
  const needsCredential = config.organizationCredential === "required"
  return {
    provider,
    name,
    helperText,
    icon,
    requiresInstance: scope !== null,
    instanceLabel: scope?.inputLabel ?? null,
    instancePlaceholder: scope?.inputPlaceholder ?? null,
    instanceOptions: scope?._tag === "choice" ? scope.options.map(({ label, value }) => ({ value, label })) : null,
    requiresOrganizationCredential: needsCredential,
    organizationCredentialLabel: needsCredential ? `${name} application credentials` : null,
    organizationCredentialLocationHint: needsCredential ? `${name}'s admin settings` : null,
    organizationCredentialSteps: needsCredential ? credentialSteps(name) : null,
  }
}
