import type { ParsedLocation } from "@tanstack/react-router"
import { Schema } from "effect"
import { isAuthCallbackPath } from "#web/base/app-paths.ts"
import { storedValue } from "#web/base/storage/persisted-atom.ts"

type Location = Pick<ParsedLocation, "pathname" | "searchStr">

const heldUrl = storedValue({ key: "orvo.held-callback", schema: Schema.String, area: "session" })

/**
 * Keeps an OAuth callback's query in this tab while the user signs in or accepts the terms. It holds the authorization
 * code, so it can't travel in `returnTo`: the login page's marketing scripts report their URL.
 */
export const holdCallback = ({ pathname, searchStr }: Location): void => {
  if (isAuthCallbackPath(pathname) && searchStr) heldUrl.write(pathname + searchStr)
}

/** Returns the kept URL once, when the user is back on its path without the query. */
export const takeHeldCallback = ({ pathname, searchStr }: Location): string | null => {
  const url = searchStr ? null : heldUrl.read()
  if (!url?.startsWith(`${pathname}?`)) return null
  heldUrl.write(null)
  return url
}
