import { Schema } from "effect"
import { storedValue } from "#web/base/storage/persisted-atom.ts"

/** Tells the callback page that it is no popup, even if something else opened this tab. */
export const sameTabFallback = storedValue({
  key: "orvo-oauth-same-tab-fallback",
  schema: Schema.Literal("1"),
  area: "session",
})

/** The only kind of URL from the backend that a window is sent to, or that is passed on to an admin. */
export const isHttpsUrl = (url: string): boolean => URL.parse(url)?.protocol === "https:"

/** Call it in the click itself: after an `await` the browser blocks the window. Null if it does so anyway. */
export const openOAuthPopup = (): Window | null => {
  sameTabFallback.write(null)
  return window.open("", "_blank")
}

/** Without a popup this tab goes. The desktop app turns that navigation into a visit in the system browser. */
export const navigateOAuthWindow = (popup: Window | null, url: string): void => {
  if (popup && !popup.closed) {
    // `href` is the one way to navigate that also works on a window of another origin.
    popup.location.href = url
    return
  }
  sameTabFallback.write("1")
  window.location.assign(url)
}
