import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { startBackend } from "../src/local/backend/server.ts"
import { MARA } from "../src/local/backend/world.ts"
import { WITH_OPENING_CALL } from "../src/local/recording-sdk/opening-call.ts"
import { buildAll } from "./build.ts"
import { ROOT } from "./builds.ts"
import { launchOrvo, setFeatureFlags } from "./local-orvo.ts"
import { requireChromium } from "./machine.mjs"

/**
 * `node scripts/draw-readme-picture.ts` regenerates docs/call.png: the local desktop during the simulated call, after
 * two suggestions.
 */
const SUGGESTIONS = 2
const SETTLING_MS = 1500

await buildAll()
const backend = await startBackend({ webAppFolder: join(ROOT, "build/dist") })
setFeatureFlags(backend, [])
const home = mkdtempSync(join(tmpdir(), "orvo-picture-"))
const env = { ...WITH_OPENING_CALL, ORVO_DEV_HERMETIC_TOKEN: backend.accessTokenOf(MARA.id) }
const desktop = await launchOrvo(backend, { chromium: requireChromium(), home, user: MARA.id, env, output: "pipe" })

const isReady = () =>
  backend.world.threads.all.some(
    ({ messages }) =>
      messages.filter(({ actions }) => actions?.some(({ type }) => type === "live_call_suggestion")).length ===
      SUGGESTIONS,
  )
while (!isReady()) await new Promise((resolve) => setTimeout(resolve, 100))
await new Promise((resolve) => setTimeout(resolve, SETTLING_MS))

mkdirSync(join(ROOT, "docs"), { recursive: true })
writeFileSync(join(ROOT, "docs/call.png"), await desktop.takePicture())
desktop.quit()
await desktop.exited
await backend.stop()
rmSync(home, { recursive: true, force: true })
