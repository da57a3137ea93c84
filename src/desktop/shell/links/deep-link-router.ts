import { Effect } from "effect"
import type { RoutingError } from "#contract/shell/desktop-errors.ts"
import type { WindowManager } from "../windows/window-manager.ts"
import { type AuthCallbackIntent, parseAuthCallback } from "./auth-callback.ts"
import { resolveDeepLink } from "./resolve-deep-link.ts"

const MAX_PENDING = 10

export interface DeepLinkNavigator extends Pick<WindowManager, "focus" | "isMainWindowOpen" | "navigateTo"> {
  readonly onAuthCallback?: (intent: AuthCallbackIntent) => void
}

export interface DeepLinkRouter {
  readonly route: (url: string) => Effect.Effect<void, RoutingError>
  /** Opens the paths that were waiting for a main window. */
  readonly flushPending: Effect.Effect<void>
  readonly pendingCount: () => number
}

const logSafePath = (path: string): string => {
  if (path.startsWith("/auth/")) return "/auth/[redacted]"
  return path.startsWith("/login") ? "/login" : path
}

export const makeDeepLinkRouter = (navigator: DeepLinkNavigator): DeepLinkRouter => {
  let pending: Array<string> = []

  const dispatch = (path: string): void => {
    navigator.navigateTo(path)
    navigator.focus()
  }

  return {
    route: Effect.fnUntraced(function* (url) {
      const intent = parseAuthCallback(url)
      if (intent) {
        yield* Effect.logDebug("deep-link routed to main-process auth callback")
        navigator.onAuthCallback?.(intent)
        return
      }
      const { path } = yield* resolveDeepLink(url)
      yield* Effect.logDebug(`deep-link routed to ${logSafePath(path)}`)
      if (navigator.isMainWindowOpen()) dispatch(path)
      else pending = [...pending, path].slice(-MAX_PENDING)
    }),
    flushPending: Effect.sync(() => {
      if (navigator.isMainWindowOpen()) for (const path of pending.splice(0)) dispatch(path)
    }),
    pendingCount: () => pending.length,
  }
}
