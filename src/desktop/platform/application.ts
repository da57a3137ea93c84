import { app } from "electron"
import type { ApplicationContract } from "../shell/start-main-process.ts"

export const realAppContract: ApplicationContract = {
  requestSingleInstanceLock: () => app.requestSingleInstanceLock(),
  quit: () => app.quit(),
  exit: (code) => app.exit(code),
  isReady: () => app.isReady(),
  on: (event, listener) => void app.on(event as "ready", () => listener()),
  once: (event, listener) => void app.once(event as "ready", () => listener()),
  onBeforeQuit: (listener) => void app.on("before-quit", listener),
}

export const isPackaged = (): boolean => app.isPackaged

/** Brings the app before every other one, also when another has the keyboard. */
export const activateApp = (): void => app.focus({ steal: true })
