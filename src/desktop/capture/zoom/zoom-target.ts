/** How the native modules find the Zoom application. */
export const ZOOM_TARGET_BY_PLATFORM: Readonly<Record<string, string>> = { darwin: "us.zoom.xos", win32: "Zoom.exe" }

export const resolveZoomTarget = (platform: string): string | undefined => ZOOM_TARGET_BY_PLATFORM[platform]

export const supportsChatInjection = (platform: string): boolean => resolveZoomTarget(platform) !== undefined
