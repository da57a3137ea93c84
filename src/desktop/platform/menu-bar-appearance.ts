import { nativeTheme, systemPreferences } from "electron"

/** On macOS the shell's flag follows the theme chosen in the app, while the menu bar follows the system's. */
export const isMenuBarDark = (): boolean =>
  process.platform === "darwin"
    ? systemPreferences.getUserDefault("AppleInterfaceStyle", "string") === "Dark"
    : nativeTheme.shouldUseDarkColors

/** For the life of the app. */
export const subscribeMenuBarAppearanceChange = (listener: () => void): void => {
  nativeTheme.on("updated", () => listener())
  if (process.platform === "darwin") {
    systemPreferences.subscribeNotification("AppleInterfaceThemeChangedNotification", () => listener())
  }
}
