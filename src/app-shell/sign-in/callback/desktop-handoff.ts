import { getAnalytics } from "#web/base/analytics/analytics.ts"

export const DESKTOP_CALLBACK_URL = "orvo://auth/callback"
export const HANDOFF_CONFIRM_TIMEOUT_MS = 3000

export type HandoffState =
  | { readonly kind: "opening" | "confirmed" | "unconfirmed" | "invalid" }
  | { readonly kind: "error"; readonly error: string; readonly description: string | null }

type SetState = (state: HandoffState) => void

const track = (event: string, properties: Readonly<Record<string, unknown>>): void =>
  getAnalytics().trackEvent(`auth.desktop.callback_page.${event}`, properties)

const deepLink = (query: Readonly<Record<string, string | null>>): string => {
  const present = Object.entries(query).flatMap(([key, value]) => (value === null ? [] : [[key, value]]))
  return `${DESKTOP_CALLBACK_URL}?${new URLSearchParams(present)}`
}

/** Events are flushed at once: the user may close the tab as soon as the app is in front. */
export const openDesktopApp = (link: string, { retry }: { readonly retry: boolean }): void => {
  track("handoff_attempted", { retry })
  window.location.assign(link)
  getAnalytics().flush()
}

/**
 * Passes the identity service's response on to the desktop app. Returns the link if it carried a code, else an empty
 * string.
 */
export const forwardDesktopCallback = (setState: SetState): string => {
  const query = new URLSearchParams(window.location.search)
  const read = (key: string) => query.get(key) || null
  const [code, state, error, description] = [read("code"), read("state"), read("error"), read("error_description")]
  // The code must not stay in the address bar or in the history.
  window.history.replaceState(window.history.state, "", window.location.pathname)

  const refusal = { error: error?.slice(0, 64) ?? null, error_description: description?.slice(0, 200) ?? null }
  track("viewed", { has_code: code !== null, has_state: state !== null, ...refusal })
  if (code && state) {
    const link = deepLink({ code, state })
    openDesktopApp(link, { retry: false })
    return link
  }
  if (error) {
    window.location.assign(deepLink({ error, error_description: description, state }))
    track("error_shown", refusal)
  }
  setState(error ? { kind: "error", error, description } : { kind: "invalid" })
  return ""
}

/**
 * Browsers don't report whether a link opened an app. The only sign is that the page lost the focus, which may happen
 * late, after the user has answered the browser's own prompt. Returns the function that stops watching.
 */
export const watchHandoff = (startedAt: number, setState: SetState): (() => void) => {
  const elapsed = () => ({ elapsed_ms: Date.now() - startedAt })
  const timer = setTimeout(() => {
    track("handoff_unconfirmed", elapsed())
    setState({ kind: "unconfirmed" })
  }, HANDOFF_CONFIRM_TIMEOUT_MS)

  const confirm = ({ type: method }: Event) => {
    if (method === "visibilitychange" && document.visibilityState !== "hidden") return
    stop()
    track("handoff_confirmed", { method, ...elapsed() })
    getAnalytics().flush()
    setState({ kind: "confirmed" })
  }
  const signs: ReadonlyArray<readonly [EventTarget, string]> = [
    [window, "pagehide"],
    [window, "blur"],
    [document, "visibilitychange"],
  ]
  const stop = () => {
    clearTimeout(timer)
    for (const [target, type] of signs) target.removeEventListener(type, confirm)
  }
  for (const [target, type] of signs) target.addEventListener(type, confirm)
  return stop
}
