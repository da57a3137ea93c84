import { join } from "node:path"
import type { TrayState } from "#contract/overlay/tray.ts"

/**
 * macOS tints an image whose name ends in "Template" to suit the menu bar. Windows needs an `.ico`, which has a picture
 * for each scale of the display: it would enlarge a PNG.
 */
const PLAIN_MARK = { darwin: "tray-idle-Template.png", win32: "tray-win-idle.ico" }

/** A badge has a colour, so these can't be templates and come in a variant for each appearance. */
const BADGED_BASENAME = {
  darwin: { no_audio_access: "tray-no-audio", error: "tray-error" },
  win32: { no_audio_access: "tray-win-no-audio", error: "tray-win-error" },
}

export interface TrayIconResolver {
  readonly resolve: (state: TrayState) => string
}

export const makeTrayIconResolver = ({
  assetsDir,
  isDark,
  platform = process.platform,
}: {
  readonly assetsDir: string
  /** Whether the menu bar is dark now. */
  readonly isDark: () => boolean
  readonly platform?: string
}): TrayIconResolver => {
  const family = platform === "win32" ? "win32" : "darwin"
  const fileFor = (state: TrayState): string => {
    if (state === "idle" || state === "active") return PLAIN_MARK[family]
    const name = BADGED_BASENAME[family][state]
    return family === "win32" ? `${name}.ico` : `${name}-${isDark() ? "dark" : "light"}.png`
  }
  return { resolve: (state) => join(assetsDir, fileFor(state)) }
}
