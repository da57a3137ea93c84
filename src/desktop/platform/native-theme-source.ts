import { nativeTheme } from "electron"
import type { AppearanceChoice } from "#contract/shell/desktop-preferences.ts"

/** Setting it makes title bars, menus and dialogs light, dark, or as the OS has them. */
export const nativeThemeSource: { themeSource: AppearanceChoice } = nativeTheme
