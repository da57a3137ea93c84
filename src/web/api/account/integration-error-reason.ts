/** The first match wins: a text that names both a denied access and a scope is about the scope. */
const RULES = [
  ["management_not_configured", ["management api not configured"]],
  ["management_token_failed", ["service not enabled", "management token", "get-user returned 401"]],
  ["scope_denied", ["scope", "permitted", "unknown integration"]],
  ["invalid_state", ["invalid origin", "state mismatch", "invalid state", "state_mismatch"]],
  ["invalid_grant", ["invalid_grant", "no refresh token"]],
  ["user_denied", ["denied"]],
  ["network_error", ["failed to connect", "network", "timeout"]],
  ["provider_unavailable", ["unexpected", "response format", "exchange failed"]],
] as const

export type IntegrationErrorReason = (typeof RULES)[number][0] | "unknown"

/** The label under which analytics counts a failed connection, read from the failure's text. */
export const integrationErrorReason = (text: string): IntegrationErrorReason => {
  const lower = text.toLowerCase()
  return RULES.find(([, needles]) => needles.some((needle) => lower.includes(needle)))?.[0] ?? "unknown"
}
