import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { startBackend } from "#local/backend/server.ts"
import { MARA } from "#local/backend/world.ts"
import type { LaunchedDesktop, LaunchOptions } from "#local/desktop-shell/launch.ts"
import { type CallScript, PILOT_REVIEW } from "#local/recording-sdk/call-script.ts"
import { ROOT } from "../builds.ts"
import { launchOrvo, setFeatureFlags } from "../local-orvo.ts"
import { requireChromium } from "../machine.mjs"
import { writeEmptyApp } from "./support/empty-app.ts"
import { processorTime } from "./support/processor-time.ts"

/** By then a window has drawn, and has loaded what it needs on demand. */
const LEAD_IN_MS = 6000
/** Half a minute gives the same figures as a whole one. */
const MEASURED_MS = 30_000

const SILENT_CALL: CallScript = { ...PILOT_REVIEW, steps: PILOT_REVIEW.steps.filter(({ does }) => does !== "say") }

const joinCall = async (desktop: LaunchedDesktop, script: CallScript): Promise<void> => {
  while (!(await desktop.describe()).calls.isDetecting) await sleep(50)
  await desktop.perform({ do: "start-call", script })
  await sleep(LEAD_IN_MS) // Orvo comes to the front with the call's thread.
  // The user returns to the meeting. Any window of another program takes the focus as well.
  await desktop.perform({ do: "open-settings" })
}

/** The processor time of all processes of the app during a call. No browser driver is attached, which would cost more. */
export const benchCallCost = async (): Promise<void> => {
  const folder = mkdtempSync(join(tmpdir(), "orvo-bench-"))

  const measure = async (options: Partial<LaunchOptions>, script?: CallScript): Promise<number> => {
    const backend = await startBackend({ webAppFolder: join(ROOT, "build/dist") })
    setFeatureFlags(backend, [])
    const desktop = await launchOrvo(backend, {
      chromium: requireChromium(),
      home: mkdtempSync(join(folder, "home-")),
      output: "pipe",
      user: MARA.id,
      env: { ORVO_DEV_HERMETIC_TOKEN: backend.accessTokenOf(MARA.id) },
      ...options,
    })
    // A full pipe would block the app.
    for (const output of [desktop.process.stdout, desktop.process.stderr]) output?.resume()
    try {
      if (script) await joinCall(desktop, script)
      await sleep(LEAD_IN_MS)
      const before = processorTime(desktop.process.pid!)
      await sleep(MEASURED_MS)
      return ((processorTime(desktop.process.pid!) - before) * 60_000) / MEASURED_MS
    } finally {
      desktop.process.kill("SIGKILL")
      await desktop.exited
      await backend.stop()
    }
  }

  try {
    const print = (name: string, seconds: number, budget = "") =>
      console.log(`  ${name}: ${seconds.toFixed(1)} s${budget}`)
    console.log("A minute of a call with Orvo's window behind the meeting: processor time of all processes")
    print("an empty page in the same shell", await measure({ main: writeEmptyApp(folder) }))
    print("nobody speaks", await measure({}, SILENT_CALL), " (at most 5)")
    print("somebody always speaks", await measure({}, PILOT_REVIEW), " (at most 18)")
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}
