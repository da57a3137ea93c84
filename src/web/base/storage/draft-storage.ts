import { isDesktopApp } from "../client-identity.ts"

/**
 * Where the app keeps what the user has typed and not yet sent or saved. It outlasts a reload and an expired session. In
 * the desktop app it also outlasts a restart, and all windows share it; each tab of a browser has its own.
 */
export const draftStorage = () =>
  ({ area: isDesktopApp() ? "local" : "session", perUser: true, followsOtherWindows: true }) as const
