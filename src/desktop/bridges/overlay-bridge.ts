import { contextBridge } from "electron"
import { makeOverlayBridge } from "./overlay-bridge-api.ts"
import { shellMessages } from "./shell-messages.ts"

/** Runs in the toast window and in the pill window, before the page's own script. */
contextBridge.exposeInMainWorld("orvoOverlay", makeOverlayBridge(shellMessages))
