import { app, BrowserWindow, Menu } from "electron"

/** The main window, unless it is minimized or in full screen, where it covers nothing. */
const coveringWindows = () =>
  BrowserWindow.getAllWindows().filter(
    (window) => !(window.isAlwaysOnTop() || window.isMinimized() || window.isFullScreen()),
  )

const showAgain = (): void => coveringWindows().forEach((window) => window.show())

/**
 * On macOS, ⌘H and "Hide Others" hide the app as a whole, and no window of a hidden app can be on screen, not even the
 * pill. This brings the app back without the focus and without its main window, which returns once the user switches to
 * the app.
 */
export const unhideApp = (): void => {
  if (process.platform !== "darwin" || !app.isHidden()) return
  for (const window of coveringWindows()) window.hide()
  app.removeListener("did-become-active", showAgain)
  app.once("did-become-active", showAgain)
  Menu.sendActionToFirstResponder("unhideWithoutActivation") // `app.show` would also activate the app.
}
