import { registerHooks } from "node:module"

/** Loaded before the main program (`node --import`): gives it this desktop under the name of the real one. */
registerHooks({
  resolve: (specifier, context, next) =>
    specifier === "electron"
      ? { url: new URL("./electron.ts", import.meta.url).href, format: "module-typescript", shortCircuit: true }
      : next(specifier, context),
})
