import { nativeTheme, systemPreferences } from "electron"

/** On macOS, Electron's flag follows the theme that was chosen in the app, but the menu bar follows the system's. */
export const isMenuBarDark = (): boolean =>
  process.platform === "darwin"
    ? systemPreferences.getUserDefault("AppleInterfaceStyle", "string") === "Dark"
    : nativeTheme.shouldUseDarkColors

/** The subscription lasts until the app ends. */
export const subscribeMenuBarAppearanceChange = (listener: () => void): void => {
  nativeTheme.on("updated", () => listener())
  if (process.platform === "darwin") {
    systemPreferences.subscribeNotification("AppleInterfaceThemeChangedNotification", () => listener())
  }
}
