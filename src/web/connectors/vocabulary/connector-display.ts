import type { ConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import { connectorLabel } from "./connector-label.ts"

export interface ConnectorDisplay {
  readonly label: string
  readonly icon: string
}

const ICONS: Readonly<Record<ConnectorProvider, string>> = {
  notion: "logos:notion-icon",
  hubspot: "orvo-connectors:hubspot-icon",
  gmail: "logos:google-gmail",
  drive: "logos:google-drive",
  outreach: "orvo-connectors:outreach",
  slack: "logos:slack-icon",
  outlook: "vscode-icons:file-type-outlook",
  onedrive: "logos:microsoft-onedrive",
  teams: "logos:microsoft-teams",
  consensus: "orvo-connectors:consensus",
  gong: "orvo-connectors:gong",
  zoom: "logos:zoom",
  seismic: "orvo-connectors:seismic",
  salesforce: "logos:salesforce",
  egnyte: "orvo-connectors:egnyte",
  apollo: "orvo-connectors:apollo",
  intercom: "logos:intercom-icon",
  atlassian: "logos:atlassian",
  trumpet: "orvo-connectors:trumpet",
  linear: "orvo-connectors:linear",
  gamma: "orvo-connectors:gamma",
  clay: "orvo-connectors:clay",
  glean: "orvo-connectors:glean",
  highspot: "orvo-connectors:highspot",
  letterai: "orvo-connectors:letterai",
  slite: "orvo-connectors:slite",
  zoominfo: "orvo-connectors:zoominfo",
  highlevel: "orvo-connectors:highlevel",
  document360: "orvo-connectors:document360",
  nooks: "orvo-connectors:nooks",
  fathom: "orvo-connectors:fathom",
  crayon: "orvo-connectors:crayon",
}

const CALENDAR_ICONS = {
  "google-calendar": "logos:google-calendar",
  "microsoft-outlook": ICONS.outlook,
  calendar: "ph:calendar-blank",
}

/** Importing this loads every connector's logo. For a label alone there is `connectorLabel`. */
export const CONNECTOR_DISPLAY: Readonly<Record<string, ConnectorDisplay>> = Object.fromEntries(
  Object.entries({ ...ICONS, ...CALENDAR_ICONS }).map(([id, icon]) => [id, { label: connectorLabel(id), icon }]),
)

const unlisted = (label: string): ConnectorDisplay => ({ label, icon: "ph:link" })

export const connectorDisplay = (id: string): ConnectorDisplay =>
  Object.hasOwn(CONNECTOR_DISPLAY, id) ? CONNECTOR_DISPLAY[id]! : unlisted(id)

export const connectorDisplayByLabel = (label: string): ConnectorDisplay =>
  Object.values(CONNECTOR_DISPLAY).find((display) => display.label === label) ?? unlisted(label)
