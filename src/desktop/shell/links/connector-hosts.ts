import { MEETING_HOST_SUFFIXES } from "#contract/meeting-link/platforms.ts"

// The hosts of external services, for OAuth consent pages and for sources that the assistant cites. Subdomains are
// included, except in the lists named "exact".

const GOOGLE_OAUTH_HOST = "accounts.google.com"
const NOTION_OAUTH_HOST = "mcp.notion.com"
const HUBSPOT_OAUTH_HOST = "hubspot.com"
const OUTREACH_OAUTH_HOST = "outreach.io"
const SEISMIC_OAUTH_HOST = "seismic.com"
const ZOOM_OAUTH_HOST = "zoom.us"
const MICROSOFT_OAUTH_HOST = "login.microsoftonline.com"
const EGNYTE_OAUTH_HOST = "mcp-oauth.egnyte.com"
const EGNYTE_MCP_HOST = "mcp-server.egnyte.com"
const SALESFORCE_OAUTH_HOST = "login.salesforce.com"
const APOLLO_OAUTH_HOST = "mcp.apollo.io"
const INTERCOM_OAUTH_HOST = "mcp.intercom.com"
const ATLASSIAN_OAUTH_HOST = "mcp.atlassian.com"
const TRUMPET_OAUTH_HOST = "trumpet.app"
const LINEAR_OAUTH_HOST = "mcp.linear.app"
const GAMMA_OAUTH_HOST = "auth.gamma.app"
const CLAY_OAUTH_HOST = "app.clay.com"
const GLEAN_OAUTH_HOST = "glean.com"
const HIGHSPOT_OAUTH_HOST = "app.highspot.com"
const CONSENSUS_OAUTH_HOST = "mcp.goconsensus.com"
const LETTERAI_OAUTH_HOST = "api.letter.ai"
const ZOOMINFO_OAUTH_HOST = "mcp.zoominfo.com"
const GONG_OAUTH_HOST = "app.gong.io"

export const CONNECTOR_OAUTH_HOSTS = [
  GOOGLE_OAUTH_HOST,
  NOTION_OAUTH_HOST,
  HUBSPOT_OAUTH_HOST,
  OUTREACH_OAUTH_HOST,
  SEISMIC_OAUTH_HOST,
  ZOOM_OAUTH_HOST,
  MICROSOFT_OAUTH_HOST,
  EGNYTE_OAUTH_HOST,
  EGNYTE_MCP_HOST,
  SALESFORCE_OAUTH_HOST,
  APOLLO_OAUTH_HOST,
  INTERCOM_OAUTH_HOST,
  ATLASSIAN_OAUTH_HOST,
  TRUMPET_OAUTH_HOST,
  LINEAR_OAUTH_HOST,
  GAMMA_OAUTH_HOST,
  CLAY_OAUTH_HOST,
  GLEAN_OAUTH_HOST,
  HIGHSPOT_OAUTH_HOST,
  CONSENSUS_OAUTH_HOST,
  LETTERAI_OAUTH_HOST,
  ZOOMINFO_OAUTH_HOST,
  GONG_OAUTH_HOST,
]

const SLITE_OAUTH_HOST = "slite.com"
const HIGHLEVEL_OAUTH_HOST = "services.leadconnectorhq.com"
const DOCUMENT360_OAUTH_HOSTS = ["identity.document360.io", "identity.us.document360.io", "identity.ca.document360.io"]
const NOOKS_OAUTH_HOST = "oauth.nooks.in"
const FATHOM_OAUTH_HOST = "fathom.video"
const CRAYON_OAUTH_HOST = "app.crayon.co"

export const CONNECTOR_OAUTH_EXACT_HOSTS = [
  SLITE_OAUTH_HOST,
  HIGHLEVEL_OAUTH_HOST,
  ...DOCUMENT360_OAUTH_HOSTS,
  NOOKS_OAUTH_HOST,
  FATHOM_OAUTH_HOST,
  CRAYON_OAUTH_HOST,
]

const SLACK_OAUTH_HOST = "slack.com"
const SLACK_CITATION_HOSTS = ["slack.com", "slack-gov.com"]

export const CHAT_OAUTH_HOSTS = [SLACK_OAUTH_HOST]

export const CONNECTOR_CITATION_HOSTS = [
  "mail.google.com",
  "drive.google.com",
  "docs.google.com",
  ...SLACK_CITATION_HOSTS,
  "notion.so",
  "notion.com",
  "atlassian.net",
  "hubspot.com",
  "web.outreach.io",
  "outlook.office.com",
  "outlook.office365.com",
  "sharepoint.com",
  "onedrive.live.com",
  ...MEETING_HOST_SUFFIXES,
]

export const CONNECTOR_CITATION_EXACT_HOSTS = ["gamma.app"]

export const ASSISTANT_DIRECTORY_HOSTS = ["claude.ai", "chatgpt.com"]
