import { relative } from "node:path"
import { WITH_OPENING_CALL } from "../src/local/recording-sdk/opening-call.ts"
import { buildAll } from "./build.ts"
import { ROOT } from "./builds.ts"
import { lockCheckout } from "./checkout-lock.ts"
import { runOrExplain } from "./explained-failure.ts"
import { launchOrvo, logIn, removeStaleFiles, startLocalBackend, untilQuit } from "./local-orvo.ts"
import { requireChromium } from "./machine.mjs"
import { freeDesktopPort, freeWebPort } from "./ports.ts"

/** `npm start` runs the desktop app on the local desktop with the local backend, and serves the web app to browsers. */
await runOrExplain(async () => {
  await lockCheckout(ROOT, "npm start")
  removeStaleFiles()
  const [webPort, desktopPort] = [await freeWebPort(), await freeDesktopPort()]
  const chromium = requireChromium()
  console.log("Building Orvo …")
  await buildAll()
  const backend = await startLocalBackend(webPort)
  const desktop = await launchOrvo(backend, { chromium, port: desktopPort, env: WITH_OPENING_CALL, output: "errors" })
  console.log(`
  Orvo runs until you press Ctrl+C. A simulated call begins a few seconds after you have signed in as Mara.
    The desktop, live:      ${desktop.address}
    The web app, browser:   ${backend.origin}/
    The app's log:          ${relative(ROOT, logIn(desktop.home))}
`)
  // The backend must run until the app has quit, because the app first delivers its pending data.
  process.on("SIGINT", desktop.quit).on("SIGTERM", desktop.quit)
  await untilQuit(desktop).finally(backend.stop)
  console.log("\nOrvo has quit.")
})
