/** Replaces the module "electron" for the main process in the local desktop. It exports the parts that Orvo uses. */
import { showDesktop } from "./desktop-server.ts"
import { installNativeModules } from "./native-modules.ts"

export { app } from "./application.ts"
export {
  autoUpdater,
  clipboard,
  desktopCapturer,
  dialog,
  globalShortcut,
  LocalNotification as Notification,
  nativeTheme,
  powerMonitor,
  safeStorage,
  screen,
  shell,
  systemPreferences,
} from "./facilities.ts"
export { nativeImage } from "./images.ts"
export { ipcMain } from "./ipc-main.ts"
export { LocalMenu as Menu, LocalMenuItem as MenuItem, LocalTray as Tray } from "./menus.ts"
export { net, protocol, session } from "./sessions.ts"
export { LocalBrowserWindow as BrowserWindow, LocalWebContentsView as WebContentsView } from "./windows.ts"

installNativeModules()
showDesktop()
