import type { DesktopLoginProvider } from "./session-state.ts"
import { withoutTrailing } from "../common/text.ts"

// The parts of a sign-in through the system browser that the main process, the backend and the web app share.

export const API_V1_PREFIX = "/api/v1"
export const DESKTOP_AUTH_START_PATH = "/auth/desktop/start"
/** A page of the web app, so it doesn't have the API prefix. */
export const DESKTOP_AUTH_CALLBACK_PATH = "/auth/desktop/callback"
export const DESKTOP_AUTH_START_PARAMS = {
  state: "state",
  codeChallenge: "code_challenge",
  connectionScope: "connection_scope",
  provider: "provider",
} as const

export const DESKTOP_PENDING_LOGIN_TTL_MILLIS = 600_000

export const DESKTOP_AUTH_PLATFORMS = ["macos", "windows"] as const
export type DesktopAuthPlatform = (typeof DESKTOP_AUTH_PLATFORMS)[number]
export const DESKTOP_AUTH_PLATFORM_BY_OS: Readonly<Record<string, DesktopAuthPlatform>> = {
  darwin: "macos",
  win32: "windows",
}

export const GOOGLE_CALENDAR_SCOPE = "https://www.googleapis.com/auth/calendar.readonly"
export const MICROSOFT_CALENDAR_SCOPE = "Calendars.Read"

/** The only additional scope that a login may request. It connects the calendar in the same step. */
export const LOGIN_CONNECTION_SCOPE: Readonly<Record<DesktopLoginProvider, string>> = {
  google: GOOGLE_CALENDAR_SCOPE,
  microsoft: MICROSOFT_CALENDAR_SCOPE,
}

export const isLoginConnectionScope = (provider: DesktopLoginProvider, scope: string): boolean =>
  LOGIN_CONNECTION_SCOPE[provider] === scope

// Query values that tell the login page about a failed sign-in.
export const LOGIN_CALLBACK_FAILED = "callback_failed"
export const UNRECOGNIZED_ERROR_CODE = "unrecognized"
export const CALENDAR_REQUESTED = "requested"
export const ERROR_CODE_SHAPE = /^[a-z_]{1,64}$/

export const joinOrigin = (appOrigin: string, path: string): string => withoutTrailing(appOrigin, /\//) + path

export const buildDesktopAuthStartUrl = (appOrigin: string): string =>
  joinOrigin(appOrigin, API_V1_PREFIX + DESKTOP_AUTH_START_PATH)

export const buildDesktopAuthCallbackUri = (appOrigin: string): string =>
  joinOrigin(appOrigin, DESKTOP_AUTH_CALLBACK_PATH)

export const buildDesktopAuthRedirectUri = buildDesktopAuthCallbackUri
