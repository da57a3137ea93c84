export type HotkeyPlatform = "mac" | "windows"

export const hotkeyPlatform = ({
  platform,
  userAgent,
}: Pick<Navigator, "platform" | "userAgent"> = navigator): HotkeyPlatform =>
  /mac/i.test(platform || userAgent) ? "mac" : "windows"

export const hotkeyLabel = (key: string, platform: HotkeyPlatform): string =>
  platform === "mac" ? `⇧⌘${key}` : `Ctrl+Shift+${key}`
