import { writeSessionStorageItem } from "#web/base/storage/browser-storage.ts"

const LAST_RELOAD_KEY = "chunk-reload-at"
const RELOAD_PAUSE_MS = 10_000

/** How the browsers and the bundler say that a code file couldn't be fetched. */
const STALE_CODE_MESSAGES = [
  "Failed to fetch dynamically imported module",
  "error loading dynamically imported module",
  "Importing a module script failed",
  "Unable to preload CSS",
]

export const isStaleCodeError = (error: Error): boolean =>
  error.name === "ChunkLoadError" || STALE_CODE_MESSAGES.some((text) => error.message.includes(text))

interface Options {
  readonly storage?: Pick<Storage, "getItem" | "setItem">
  readonly now?: () => number
  readonly reload?: () => void
}

/**
 * A release replaces the code files under the pages that are open; a reload fetches the new ones. When that doesn't
 * help, the next failure comes at once and is left to show, or the page would reload for ever.
 */
export const reloadAfterStaleCode = (options: Options = {}): boolean => {
  const { now = Date.now, reload = () => window.location.reload() } = options
  try {
    const storage = options.storage ?? window.sessionStorage
    if (now() - Number(storage.getItem(LAST_RELOAD_KEY)) < RELOAD_PAUSE_MS) return false
    storage.setItem(LAST_RELOAD_KEY, String(now()))
  } catch {
    return false // With no memory of the last reload there is nothing to end a loop.
  }
  reload()
  return true
}

/** The router has a reload of its own for a screen whose code is missing, which it skips when it finds this mark. */
const forestallRouterReload = (error: Error): void =>
  writeSessionStorageItem(`tanstack_router_reload:${error.message}`, "1")

/** Hears that a file which the page fetches on demand didn't come. */
export const onCodeLoadError = (event: Event & { readonly payload?: Error }): void => {
  // Without a network, a reload would replace the app with the browser's error page.
  if (navigator.onLine && reloadAfterStaleCode()) event.preventDefault()
  else if (event.payload) forestallRouterReload(event.payload)
}
