import { isDataSourceOrgApprovalReturn } from "#web/base/oauth-callback.ts"

const PUBLIC_PATHS = new Set([
  "/",
  "/login",
  "/signup",
  "/logout",
  "/auth/callback",
  "/auth/desktop/callback",
  "/invite",
])
const APPROVAL_PAGE = /^\/auth\/data-sources\/(?:teams|outlook|onedrive)\/approval-(?:success|error)$/

export const isPanelPath = (path: string): boolean => path.startsWith("/panel/")

export const isSharePath = (path: string): boolean => /^\/share(?:\/[^/]*)?$/.test(path)

/** Whether a page can be seen without signing in. An administrator who approves a connector may have no account. */
export const isPublicPath = (path: string, query: Readonly<Record<string, unknown>> = {}): boolean =>
  PUBLIC_PATHS.has(path) ||
  APPROVAL_PAGE.test(path) ||
  path.startsWith("/invite/") ||
  isSharePath(path) ||
  isDataSourceOrgApprovalReturn(path, query)
