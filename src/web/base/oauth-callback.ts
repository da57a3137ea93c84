/**
 * The query parameters of an OAuth callback. They are defined in this room because the app's frame needs them too, to
 * decide which pages are public.
 */
export const CALLBACK_PARAM_NAMES = [
  "code",
  "state",
  "error",
  "iss",
  "admin_consent",
  "tenant",
  "error_description",
] as const

export type CallbackParams = { readonly [Name in (typeof CALLBACK_PARAM_NAMES)[number]]?: string }

export const ORG_APPROVAL_STATE_PREFIX = "orgapproval-v"

/** The providers whose callbacks have pages of their own for an administrator's decision. */
export const ORG_APPROVAL_ROUTE_PROVIDERS: ReadonlyArray<string> = ["teams", "outlook", "onedrive"]

const keeping =
  (names: ReadonlyArray<keyof CallbackParams>) =>
  (search: Readonly<Record<string, unknown>>): CallbackParams =>
    Object.fromEntries(names.flatMap((name) => (typeof search[name] === "string" ? [[name, search[name]]] : [])))

export const readCallbackParams = keeping(CALLBACK_PARAM_NAMES)
export const approvalSuccessSearch = keeping(["tenant", "admin_consent", "state"])
export const approvalErrorSearch = keeping(["error", "error_description", "state"])

export type OAuthCallbackKind =
  | { readonly kind: "unknown" | "user_authorization" }
  | { readonly kind: "org_approval"; readonly outcome: "granted" | "declined" }

export const classifyOAuthCallback = (params: CallbackParams): OAuthCallbackKind => {
  const { admin_consent: consent, code, error, error_description: description, state, tenant } = params
  if (code && consent) return { kind: "unknown" }
  const isFromAdministrator = consent || (error && (tenant || description))
  if (code || (state && !state.startsWith(ORG_APPROVAL_STATE_PREFIX)) || !isFromAdministrator) {
    return { kind: "user_authorization" }
  }
  return { kind: "org_approval", outcome: !error && consent?.toLowerCase() === "true" ? "granted" : "declined" }
}

export const isDataSourceOrgApprovalReturn = (path: string, search: Readonly<Record<string, unknown>>): boolean =>
  /^\/auth\/data-sources\/[^/]+\/callback\/?$/.test(path) &&
  classifyOAuthCallback(readCallbackParams(search)).kind === "org_approval"
