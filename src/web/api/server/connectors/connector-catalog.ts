/*
 * Holds what is particular to each connector and completes it to a full provider configuration.
 * Entries are composed by spreading small presets, and defineConnector then lays each entry over
 * the common defaults, with the record key as the provider. The later value wins at both stages,
 * so the order inside an entry matters. Spreading is shallow: an entry that repeats a list or
 * nested field replaces it whole. The document listing gets its tool names from here through
 * documentToolsFor.
 */
import { Record } from "effect"
import type { ConnectorProvider } from "../../connectors/connector-provider.ts"
import type { DocumentTools, ProviderConfig, StaticAuthorizationMetadata } from "../../connectors/provider-config.ts"
import {
  authServer,
  credentialSettings,
  defineConnector,
  endpointAsResource,
  operatorApplication,
  organizationApplication,
  type Particulars,
} from "./connector-definition.ts"
import { DRIVE_EDITING_SCOPES } from "./connector-scopes.ts"

/**
 * These tools belong to the Drive entry's editing capability, which ties them to the editing
 * scopes and the guidance text. A name added here comes under the same scopes and guidance.
 */
export const DRIVE_EDITING_TOOLS = [
  "update_doc",
  "update_spreadsheet",
  "update_values",
  "update_formulas",
  "insert_dimension",
  "update_presentation",
]

/**
 * Addressed to whoever talks with the user, not to the user. It spells out a path through the
 * settings screen, so it has to change together with the labels there.
 */
export const DRIVE_EDITING_GUIDANCE =
  "Editing Docs, Sheets and Slides is not enabled for this connection. Ask the user to open Settings, Connectors, Google Drive and choose Enable editing."

export const ZOOM_NAMED_TOOLS = ["search", "recordings_list", "get_recording_resource"]

/**
 * The {tenantid} in the issuer is a literal placeholder, while the other three addresses use the
 * organizations path, which serves work and school accounts of any tenant. The issuer in a real
 * token names one tenant, so it doesn't equal this string as it stands.
 */
export const MICROSOFT_STATIC_METADATA: StaticAuthorizationMetadata = {
  issuer: "https://login.microsoftonline.com/{tenantid}/v2.0",
  authorizationEndpoint: "https://login.microsoftonline.com/organizations/oauth2/v2.0/authorize",
  tokenEndpoint: "https://login.microsoftonline.com/organizations/oauth2/v2.0/token",
  jwksUri: "https://login.microsoftonline.com/organizations/discovery/v2.0/keys",
  advertisesIssParameter: false,
}

/**
 * Both the authorization and the token address are Slack's variants for user tokens, so they have
 * to be changed as a pair.
 */
const SLACK_STATIC_METADATA: StaticAuthorizationMetadata = {
  issuer: "https://slack.com",
  authorizationEndpoint: "https://slack.com/oauth/v2_user/authorize",
  tokenEndpoint: "https://slack.com/api/oauth.v2.user.access",
  jwksUri: "https://slack.com/openid/connect/keys",
  advertisesIssParameter: false,
}

/**
 * The authorization endpoint is on another host than the issuer, the token endpoint and the keys,
 * so it can't be derived from the issuer.
 */
const ZOOMINFO_STATIC_METADATA: StaticAuthorizationMetadata = {
  issuer: "https://okta-login.zoominfo.com/oauth2/default",
  authorizationEndpoint: "https://mcp.zoominfo.com/oauth/authorize",
  tokenEndpoint: "https://okta-login.zoominfo.com/oauth2/default/v1/token",
  jwksUri: "https://okta-login.zoominfo.com/oauth2/default/v1/keys",
  advertisesIssParameter: false,
}

/**
 * Shared by gmail and drive, which therefore read the same GOOGLE_CLIENT_ID and
 * GOOGLE_CLIENT_SECRET. It has no default endpoint, so each connector depends on its own setting,
 * GMAIL_MCP_SERVER_URL for gmail and DRIVE_MCP_SERVER_URL for drive.
 */
const google: Particulars = {
  ...operatorApplication("GOOGLE"),
  applicationGroup: "google",
  authorization: authServer("https://accounts.google.com"),
  refreshCredentialRequest: "provider_parameter",
}

/**
 * The base of teams, outlook and onedrive. A field that an entry states again replaces the one
 * here: teams leaves out User.Read from the six tolerated scopes, and so has to repeat the other
 * five. A scope added here doesn't reach teams.
 */
const microsoft: Particulars = {
  ...operatorApplication("MICROSOFT"),
  applicationGroup: "microsoft",
  authorization: { _tag: "static_metadata", metadata: MICROSOFT_STATIC_METADATA, organizationApproval: "required" },
  // A token also lists the scopes that the user granted to the shared application earlier, such as the calendar at
  // sign-in.
  toleratedResponseScopes: ["openid", "profile", "email", "User.Read", "Sites.Read.All", "Calendars.Read"],
}

/**
 * Drive and onedrive name their tools alike but differ in dialect, drive against graph. The
 * dialect decides the arguments: a search for plan is sent to onedrive as the bare word, and to
 * drive as a query expression on the file name.
 */
const fileTools = { search: "search_files", listRecent: "list_recent_files", read: "read_file_content" }

/**
 * The Record type demands an entry for each provider, so a new slug doesn't compile until it is
 * added here. An omitted field takes its default: outreach states only a URL, so it registers
 * itself, uses discovery and has OUTREACH_MCP_SERVER_URL as its setting. Glean and document360 set
 * serverUrlEnvKey to null to remove that derived setting, and describe their hosts by
 * instanceScope instead. Salesforce can't use endpointAsResource, because its resource indicator
 * spells out port 443 and its endpoint doesn't. Atlassian and gamma use one tool both for
 * searching and for recent documents.
 */
const PARTICULARS: Readonly<Record<ConnectorProvider, Particulars>> = {
  notion: {
    ...credentialSettings("NOTION_MCP"),
    serverUrlDefault: "https://mcp.notion.com/mcp",
    documentTools: {
      dialect: "notion",
      search: "notion-search",
      listRecent: "notion-list-recent-pages",
      read: "notion-fetch",
    },
  },
  hubspot: { ...operatorApplication("HUBSPOT"), serverUrlDefault: "https://mcp.hubspot.com" },
  gmail: google,
  drive: {
    ...google,
    documentTools: { dialect: "drive", ...fileTools },
    capabilities: [
      { key: "editing", scopes: DRIVE_EDITING_SCOPES, tools: DRIVE_EDITING_TOOLS, guidance: DRIVE_EDITING_GUIDANCE },
    ],
  },
  outreach: { serverUrlDefault: "https://api.outreach.io/mcp" },
  zoom: {
    ...operatorApplication("ZOOM"),
    serverUrlDefault: "https://mcp.zoom.us/mcp/zoom/streamable",
    authorization: authServer("https://zoom.us"),
    revocation: { _tag: "client_basic_post", endpoint: "https://zoom.us/oauth/revoke" },
    namedTools: ZOOM_NAMED_TOOLS,
  },
  seismic: { ...operatorApplication("SEISMIC"), serverUrlDefault: "https://mcp.seismic.com/v1" },
  teams: {
    ...microsoft,
    mutatingToolsPermitted: false,
    toleratedResponseScopes: ["openid", "profile", "email", "Sites.Read.All", "Calendars.Read"],
  },
  outlook: microsoft,
  onedrive: { ...microsoft, documentTools: { dialect: "graph", ...fileTools } },
  salesforce: {
    ...operatorApplication("SALESFORCE"),
    serverUrlDefault: "https://api.salesforce.com/platform/mcp/v1/platform/sobject-all",
    resourceIndicator: "https://api.salesforce.com:443/platform/mcp/v1/platform/sobject-all",
    authorization: authServer("https://login.salesforce.com"),
  },
  egnyte: { ...operatorApplication("EGNYTE"), serverUrlDefault: "https://mcp-server.egnyte.com/mcp" },
  apollo: { serverUrlDefault: "https://mcp.apollo.io/mcp" },
  intercom: { serverUrlDefault: "https://mcp.intercom.com/mcp", authorization: authServer("https://mcp.intercom.com") },
  atlassian: {
    serverUrlDefault: "https://mcp.atlassian.com/v1/mcp",
    authorization: authServer("https://mcp.atlassian.com"),
    documentTools: {
      dialect: "atlassian",
      search: "searchConfluenceUsingCql",
      listRecent: "searchConfluenceUsingCql",
      read: "getConfluencePage",
    },
  },
  slack: {
    ...operatorApplication("SLACK"),
    authorization: { _tag: "static_metadata", metadata: SLACK_STATIC_METADATA, organizationApproval: "none" },
    tokenEndpointDialect: "slack",
    revocation: { _tag: "bearer_post", endpoint: "https://slack.com/api/auth.revoke" },
  },
  trumpet: {
    ...operatorApplication("TRUMPET"),
    serverUrlDefault: "https://trumpet.app/api/mcp",
    tokenEndpointAuthMethod: "client_secret_basic",
  },
  linear: endpointAsResource("https://mcp.linear.app/mcp"),
  gamma: {
    serverUrlDefault: "https://mcp.gamma.app/mcp",
    resourceIndicator: "https://mcp.gamma.app",
    authorization: authServer("https://auth.gamma.app"),
    documentTools: { dialect: "gamma", search: "get_gammas", listRecent: "get_gammas", read: "read_gamma" },
  },
  clay: { ...endpointAsResource("https://api.clay.com/v3/mcp"), authorization: authServer("https://api.clay.com") },
  glean: {
    serverUrlEnvKey: null,
    instanceScope: {
      _tag: "template",
      hostTemplate: "{instance}-be.glean.com",
      mcpPath: "/mcp/default",
      hostSuffix: "glean.com",
      inputLabel: "Your Glean workspace subdomain",
      inputPlaceholder: "acme",
    },
  },
  highspot: {
    ...organizationApplication,
    ...endpointAsResource("https://mcp.highspot.com/mcp"),
    authorization: authServer("https://app.highspot.com"),
    toolClassification: { lookup_deal: "read_only" },
  },
  consensus: {
    ...operatorApplication("CONSENSUS"),
    ...endpointAsResource("https://mcp.goconsensus.com/mcp"),
    authorization: authServer("https://mcp.goconsensus.com"),
  },
  letterai: endpointAsResource("https://mcp.letter.ai/v1/mcp"),
  slite: {
    ...endpointAsResource("https://api.slite.com/mcp"),
    toolClassification: { "ask-slite": "read_only" },
    documentTools: {
      dialect: "slite",
      search: "search-notes",
      listRecent: "list-recently-edited-notes",
      read: "get-note",
    },
  },
  zoominfo: {
    ...organizationApplication,
    serverUrlDefault: "https://mcp.zoominfo.com/mcp",
    resourceIndicator: "https://mcp.zoominfo.com",
    authorization: { _tag: "static_metadata", metadata: ZOOMINFO_STATIC_METADATA, organizationApproval: "none" },
    toleratedResponseScopes: ["profile", "email"],
  },
  gong: {
    ...endpointAsResource("https://mcp.gong.io/mcp"),
    authorization: authServer("https://mcp.gong.io"),
    dynamicRegistration: "confidential",
    mutatingToolsPermitted: false,
    toolClassification: { ask_account: "read_only", ask_deal: "read_only", generate_brief: "read_only" },
    adminPrerequisite: {
      _tag: "external_console",
      steps: [
        "In Gong, open Admin center → Settings → MCP (under Ecosystem) → MCP Server",
        "Click New MCP server integration and name it Orvo",
        "Paste the redirect URL below into Redirect URI",
        "Set Registration type to Automatic and Authorization context to Personal access, then save",
      ],
    },
  },
  highlevel: {
    ...endpointAsResource("https://services.leadconnectorhq.com/mcp/"),
    boundArguments: {
      tokenResponseField: "locationId",
      argumentNames: ["locationId", "query_altId"],
      constants: { query_altType: "location" },
    },
  },
  document360: {
    serverUrlEnvKey: null,
    instanceScope: {
      _tag: "choice",
      mcpPath: "/mcp",
      hostSuffix: "document360.io",
      inputLabel: "Your Document360 project region",
      inputPlaceholder: "eu, us, or ca",
      options: [
        { value: "eu", label: "Europe", host: "mcp.document360.io" },
        { value: "us", label: "United States", host: "mcp.us.document360.io" },
        { value: "ca", label: "Canada", host: "mcp.ca.document360.io" },
      ],
    },
    adminPrerequisite: {
      _tag: "external_console",
      redirectUri: "none",
      steps: [
        "In Document360, open Settings → AI Settings → MCP (a Project Owner or Admin must do this)",
        "Click Enable MCP and confirm Allow Access",
      ],
    },
  },
  nooks: {
    ...organizationApplication,
    serverUrlDefault: "https://mcp.nooks.in/mcp",
    toolClassification: { deleteSequenceStep: "delete", deleteSequenceState: "delete", deleteTask: "delete" },
  },
  fathom: { ...endpointAsResource("https://api.fathom.ai/mcp"), mutatingToolsPermitted: false },
  crayon: {
    ...endpointAsResource("https://mcp.crayon.co/mcp/"),
    authorization: authServer("https://app.crayon.co"),
    mutatingToolsPermitted: false,
  },
}

/**
 * Record.map passes the value first and the key second, which is the parameter order of
 * defineConnector. The zoom entry thus gets ZOOM_MCP_SERVER_URL and the default scopes filed under
 * zoom. This runs once, when the module loads, so an entry that the ProviderConfig constructor
 * rejects stops the import rather than a later request.
 */
export const connectorCatalog: Readonly<Record<ConnectorProvider, ProviderConfig>> = Record.map(
  PARTICULARS,
  defineConnector,
)

/**
 * Keyed by any string, so a lookup can miss and callers can pass a smaller catalogue. That is why
 * documentToolsFor asks for an own key first: a plain lookup of constructor would find the
 * inherited function.
 */
export type ConnectorCatalog = Readonly<Record<string, ProviderConfig>>

/** Null for a connector whose documents can't be added as context, and for an unknown slug. */
export const documentToolsFor = (slug: string, catalog: ConnectorCatalog = connectorCatalog): DocumentTools | null =>
  (Object.hasOwn(catalog, slug) ? catalog[slug]?.documentTools : null) ?? null
