import { registerHooks, syncBuiltinESMExports } from "node:module"
// Loaded here, because it reads the platform when it is first imported and needs the real one.
import os from "node:os"
import { setting } from "./setting.ts"

/** Loaded before the main program by `node --import`. Resolves the module "electron" to the local desktop. */
registerHooks({
  resolve: (specifier, context, next) =>
    specifier === "electron"
      ? { url: new URL("./electron.ts", import.meta.url).href, format: "module-typescript", shortCircuit: true }
      : next(specifier, context),
})

// The app sees the simulated platform. Node's own modules still use the real one for paths, files and processes.
Object.defineProperty(process, "platform", { value: setting.platform })
if (setting.platform === "win32") Object.assign(os, { release: () => "10.0.19045" })
syncBuiltinESMExports()
