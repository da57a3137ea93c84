import { contextBridge } from "electron"
import { makeMainBridge } from "./main-bridge-api.ts"
import { shellMessages } from "./shell-messages.ts"

/** Runs in the main window and in the call panel, before the page's own scripts. */
contextBridge.exposeInMainWorld(
  "orvoDesktop",
  makeMainBridge(shellMessages, {
    argv: process.argv,
    appVersion: __APP_VERSION__,
    shellVersion: process.versions["electron"] ?? "",
  }),
)
