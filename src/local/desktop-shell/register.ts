import { registerHooks } from "node:module"
// Reads the platform when it is first loaded, and must see the real one.
import "node:os"
import { setting } from "./setting.ts"

/** Loaded before the main program (`node --import`): gives it this desktop under the name of the real one. */
registerHooks({
  resolve: (specifier, context, next) =>
    specifier === "electron"
      ? { url: new URL("./electron.ts", import.meta.url).href, format: "module-typescript", shortCircuit: true }
      : next(specifier, context),
})

// The app takes the played system for its own. Paths, files and processes stay the host's: Node has settled those.
Object.defineProperty(process, "platform", { value: setting.platform })
