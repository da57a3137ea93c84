/*
 * Schemas and constants for moving a window to a route of the app, and a check for the shape of
 * provider slugs.
 */
import { Schema } from "effect"

export const WindowNavigatePayload = Schema.Struct({
  path: Schema.String.check(
    Schema.makeFilter((path) => path.startsWith("/") || "path must be app-relative (start with /)"),
  ),
  /** The user hasn't asked for it, and may first finish what they are writing. */
  isUnasked: Schema.optionalKey(Schema.Boolean),
})
export type WindowNavigatePayload = typeof WindowNavigatePayload.Type

export const DeepLinkRoute = Schema.Struct({ protocolPath: Schema.String, rendererRoute: Schema.String })
export type DeepLinkRoute = typeof DeepLinkRoute.Type

export const SETTINGS_PATH = "/settings"
export const SETTINGS_SEARCH_KEYS = { tab: "tab", connector: "connector", request: "request" } as const

/**
 * One to 64 characters: `a-1` passes, but `-a`, `A1` and an empty text don't. Without the `g`
 * flag, repeated tests keep no position.
 */
export const PROVIDER_SLUG_PATTERN = /^[a-z0-9][a-z0-9-]{0,63}$/

export const isProviderSlugShape = (text: string): boolean => PROVIDER_SLUG_PATTERN.test(text)
