import { MARA } from "../src/local/backend/world.ts"
import { WITH_OPENING_CALL } from "../src/local/recording-sdk/opening-call.ts"
import { buildAll } from "./build.ts"
import { ROOT } from "./builds.ts"
import { lockCheckout } from "./checkout-lock.ts"
import { runOrExplain } from "./explained-failure.ts"
import { removeStaleFiles, startLocalBackend, untilQuit } from "./local-orvo.ts"
import { freeWebPort } from "./ports.ts"
import { launchElectron, requireElectron } from "./real-electron.ts"

/** The app can't refresh a token that it gets from the environment. */
const TOKEN_LIFE_S = 365 * 24 * 3600

/**
 * `npm run electron` runs the same build in the real Electron, in ordinary windows. It starts signed in, because the
 * system browser can't resolve the local host names, and macOS opens `orvo://` links only in a packaged app.
 */
await runOrExplain(async () => {
  await lockCheckout(ROOT, "npm run electron")
  removeStaleFiles()
  const webPort = await freeWebPort()
  const program = requireElectron()
  console.log("Building Orvo …")
  await buildAll()
  const backend = await startLocalBackend(webPort)
  const env = { ...WITH_OPENING_CALL, ORVO_DEV_HERMETIC_TOKEN: backend.accessTokenOf(MARA.id, TOKEN_LIFE_S) }
  const electron = launchElectron(program, backend, env)
  console.log(`
  Orvo starts in Electron, signed in as Mara. In a few seconds a simulated call begins.
    The web app, browser:   ${backend.origin}/
  Ctrl+C ends both.
`)
  // The backend must run until the app has quit. On Windows, Ctrl+C doesn't reach the app itself.
  process.on("SIGINT", electron.quit).on("SIGTERM", electron.quit)
  await untilQuit(electron).finally(backend.stop)
  console.log("\nOrvo has quit.")
})
