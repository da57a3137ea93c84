import { createRequire } from "node:module"

/** How this process finds and loads a native module. */
export interface NativeModuleLoader {
  /** The app's resources folder; a plain Node process has none. */
  readonly resourcesPath: string | null
  readonly mainScriptFolder: string
  /** Null when nothing can be loaded from the path. */
  readonly resolve: (path: string) => string | null
  /** Throws what the module or the OS throws. */
  readonly load: (path: string) => unknown
}

const requireNative = createRequire(import.meta.url)

export const nativeModuleLoader: NativeModuleLoader = {
  resourcesPath: "resourcesPath" in process && typeof process.resourcesPath === "string" ? process.resourcesPath : null,
  // The main process is built into one file, so this module's folder is the main script's.
  mainScriptFolder: import.meta.dirname,
  resolve: (path) => {
    try {
      return requireNative.resolve(path)
    } catch {
      return null // A missing module only disables its feature.
    }
  },
  load: (path) => requireNative(path),
}
