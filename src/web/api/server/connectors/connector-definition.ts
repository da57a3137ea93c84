import type { ConnectorProvider } from "../../connectors/connector-provider.ts"
import { type AuthorizationDiscovery, ProviderConfig } from "../../connectors/provider-config.ts"
import { DEFAULT_SCOPES } from "./connector-scopes.ts"

/**
 * How a connector differs from the default, in which the OAuth client registers itself and is configured by discovery
 * from the MCP endpoint.
 */
export type Particulars = Partial<Omit<(typeof ProviderConfig)["~type.make.in"], "provider" | "defaultScopes">>

export const defineConnector = (particulars: Particulars, provider: ConnectorProvider): ProviderConfig =>
  new ProviderConfig({
    provider,
    defaultScopes: DEFAULT_SCOPES[provider],
    authStyle: "self_registration",
    authorization: { _tag: "mcp_server_discovery" },
    serverUrlEnvKey: `${provider.toUpperCase()}_MCP_SERVER_URL`,
    clientIdEnvKey: null,
    clientSecretEnvKey: null,
    clientCredentialsRequired: false,
    applicationGroup: null,
    mutatingToolsPermitted: true,
    toleratedResponseScopes: [],
    refreshCredentialRequest: "dedicated_scope",
    ...particulars,
  })

export const credentialSettings = (prefix: string): Particulars => ({
  clientIdEnvKey: `${prefix}_CLIENT_ID`,
  clientSecretEnvKey: `${prefix}_CLIENT_SECRET`,
})

const ownApplication: Particulars = { authStyle: "bring_your_own_application", clientCredentialsRequired: true }

/** The operator has registered an OAuth application with the connector. Its credentials are deployment settings. */
export const operatorApplication = (prefix: string): Particulars => ({
  ...ownApplication,
  ...credentialSettings(prefix),
})

/** Each organisation registers its own OAuth application, and an administrator enters its credentials. */
export const organizationApplication: Particulars = { ...ownApplication, organizationCredential: "required" }

export const authServer = (authServerUrl: string): AuthorizationDiscovery => ({
  _tag: "auth_server_discovery",
  authServerUrl,
})

/** An MCP endpoint whose tokens must be issued for its exact URL. */
export const endpointAsResource = (url: string): Particulars => ({ serverUrlDefault: url, resourceIndicator: url })
