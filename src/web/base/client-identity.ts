/*
 * Tells whether the page runs in the desktop app, and which versions to report. Everything but the
 * fallback version follows from the bridge object, which is looked up again at each call.
 */
import { orvoDesktop } from "./desktop.ts"
import { runtimeSetting } from "./runtime-configuration.ts"

export type ClientPlatform = "desktop" | "web"

export const clientPlatform = (): ClientPlatform => (orvoDesktop() ? "desktop" : "web")

export const isDesktopApp = (): boolean => clientPlatform() === "desktop"

/**
 * `||` also turns an empty setting into "unknown".
 */
export const clientAppVersion = (): string => orvoDesktop()?.appVersion ?? (runtimeSetting("APP_VERSION") || "unknown")

export const desktopShellVersion = (): string | undefined => orvoDesktop()?.shellVersion

export const clientVersionHeader = (): Record<string, string> => ({ "X-Client-Version": clientAppVersion() })

/**
 * Empty in a browser, so merging it adds no header.
 */
export const desktopVersionHeader = (): Record<string, string> => {
  const desktop = orvoDesktop()
  return desktop ? { "X-Orvo-Desktop-Version": desktop.appVersion } : {}
}
