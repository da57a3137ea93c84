/*
 * Lists the connectors this client knows and gives the name to show for each. The label table also
 * serves as the membership test for slugs, so the list and the table must have the same keys.
 */
import { Schema } from "effect"

export const ConnectorProvider = Schema.Literals([
  "notion",
  "hubspot",
  "gmail",
  "drive",
  "outreach",
  "zoom",
  "seismic",
  "teams",
  "outlook",
  "onedrive",
  "salesforce",
  "egnyte",
  "apollo",
  "intercom",
  "atlassian",
  "slack",
  "trumpet",
  "linear",
  "gamma",
  "clay",
  "glean",
  "highspot",
  "consensus",
  "letterai",
  "slite",
  "zoominfo",
  "gong",
  "highlevel",
  "document360",
  "nooks",
  "fathom",
  "crayon",
])
export type ConnectorProvider = typeof ConnectorProvider.Type

/**
 * The `Record` type makes the compiler refuse a missing or surplus key, so a slug added to the
 * list above needs its label here too.
 */
export const CONNECTOR_PROVIDER_LABELS: Readonly<Record<ConnectorProvider, string>> = {
  notion: "Notion",
  hubspot: "HubSpot",
  gmail: "Gmail",
  drive: "Google Drive",
  outreach: "Outreach",
  zoom: "Zoom",
  seismic: "Seismic",
  teams: "Microsoft Teams",
  outlook: "Outlook",
  onedrive: "OneDrive",
  salesforce: "Salesforce",
  egnyte: "Egnyte",
  apollo: "Apollo",
  intercom: "Intercom",
  atlassian: "Atlassian",
  slack: "Slack",
  trumpet: "Trumpet",
  linear: "Linear",
  gamma: "Gamma",
  clay: "Clay",
  glean: "Glean",
  highspot: "Highspot",
  consensus: "Consensus",
  letterai: "Letter AI",
  slite: "Slite",
  zoominfo: "ZoomInfo",
  gong: "Gong",
  highlevel: "HighLevel",
  document360: "Document360",
  nooks: "Nooks",
  fathom: "Fathom",
  crayon: "Crayon",
}

/**
 * Looks only at the table's own keys. With `in`, a slug such as "toString" would be found on the
 * object's prototype and pass as a connector.
 */
export const isConnectorProvider = (slug: string): slug is ConnectorProvider =>
  Object.hasOwn(CONNECTOR_PROVIDER_LABELS, slug)

/** The backend may have connectors that this client doesn't know. Their label is their slug. */
export const connectorProviderLabel = (slug: string): string =>
  isConnectorProvider(slug) ? CONNECTOR_PROVIDER_LABELS[slug] : slug
