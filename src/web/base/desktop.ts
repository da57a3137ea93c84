import type { OrvoDesktop } from "#contract/bridge/desktop-bridge.ts"

declare global {
  interface Window {
    readonly orvoDesktop?: OrvoDesktop
  }
}

/** The bridge to the desktop app; absent in an ordinary browser. */
export const orvoDesktop = (): OrvoDesktop | undefined => globalThis.window?.orvoDesktop
