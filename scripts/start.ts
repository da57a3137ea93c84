import { join } from "node:path"
import { startBackend } from "../src/local/backend/server.ts"
import { WITH_OPENING_CALL } from "../src/local/recording-sdk/opening-call.ts"
import { buildAll } from "./build.ts"
import { ROOT } from "./builds.ts"
import { launchOrvo, SIGNING_KEY_FILE } from "./local-orvo.ts"
import { requireChromium } from "./machine.mjs"
import { DESKTOP_PORT, runOrExplain, WEB_PORT } from "./ports.ts"
import { startElectron } from "./real-electron.ts"

/** `npm start`: the desktop app against the local backend, and the web app for an ordinary browser. */
const hasElectron = process.platform !== "linux"
const chromium = hasElectron ? "" : requireChromium()

const start = async () => {
  // First, so that a second start ends here and leaves the build of the first one alone.
  const backend = await startBackend({
    port: WEB_PORT,
    webAppFolder: join(ROOT, "build/dist"),
    keyFile: SIGNING_KEY_FILE,
  })
  backend.setFlag("on_call_actions_enabled", true) // Only then can the pill pause a call.
  console.log("Building Orvo …")
  await buildAll()
  const desktop = hasElectron
    ? await startElectron(backend, WITH_OPENING_CALL)
    : await launchOrvo(backend, { chromium, port: DESKTOP_PORT, env: WITH_OPENING_CALL })
  console.log(`
  Orvo runs.
    The desktop, live:      ${"address" in desktop ? desktop.address : "on your own screen"}
    The web app, browser:   ${backend.origin}/
  Sign in as Mara on the desktop, and a few seconds later a simulated call begins.
  Ctrl+C ends both.
`)
  // The desktop app gets the same Ctrl+C and quits in its own order; the backend stays until it has.
  process.on("SIGINT", () => {})
  process.on("SIGTERM", () => desktop.process.kill("SIGTERM"))
  await desktop.exited
  await backend.stop()
}

await runOrExplain(start)
