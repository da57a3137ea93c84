import { copyFileSync, existsSync, mkdirSync } from "node:fs"
import { join } from "node:path"

/** The folder from which the native modules are copied into installers. */
export const NATIVE_MODULES_FOLDER = join(import.meta.dirname, "../build/native")

/** The native modules that the app loads, and what it can't do without each. */
export const NATIVE_MODULES = {
  "orvo_chat_injection.node": "nothing is typed into the Zoom chat",
  "orvo_zoom_meeting_identity.node": "Zoom's invite link isn't read",
  "orvo_permissions.node": "the screen-recording permission of macOS is asked through Electron",
}

/** Copies the native modules in `ORVO_NATIVE_MODULES_FOLDER` into the build, and says which were found. */
export const provideNativeModules = (environment: NodeJS.ProcessEnv, target = NATIVE_MODULES_FOLDER): void => {
  mkdirSync(target, { recursive: true })
  const folder = environment["ORVO_NATIVE_MODULES_FOLDER"]
  if (!folder && !environment["ORVO_API_BASE_URL"]) return // The local desktop has stand-ins.
  for (const [name, lack] of Object.entries(NATIVE_MODULES)) {
    const isFound = folder !== undefined && existsSync(join(folder, name))
    if (isFound) copyFileSync(join(folder, name), join(target, name))
    console.log(`Native module ${name}: ${isFound ? "found" : `missing, so ${lack}`}`)
  }
}
