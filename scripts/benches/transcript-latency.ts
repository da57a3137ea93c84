import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import type { Page } from "playwright-core"
import { startBackend } from "#local/backend/server.ts"
import { MARA } from "#local/backend/world.ts"
import type { CallCommand } from "#local/desktop-shell/calls.ts"
import { driveDesktop } from "#local/desktop-shell/driver.ts"
import { PILOT_REVIEW } from "#local/recording-sdk/call-script.ts"
import { ROOT } from "../builds.ts"
import { launchOrvo } from "../local-orvo.ts"
import { requireChromium } from "../machine.mjs"
import { median } from "./support/median.ts"

const ROUNDS = 60
const PAUSE_MS = 100

const SILENT_CALL = { ...PILOT_REVIEW, steps: [], endsAt: 3_600_000 }

const heard = (text: string): CallCommand => {
  const words = text
    .split(" ")
    .map((text) => ({ text, start_timestamp: { relative: 1 }, end_timestamp: { relative: 2 } }))
  const data = { words, participant: { id: 2, name: "Ada Vessim" } }
  const payload = { window: { id: SILENT_CALL.window.id }, event: "transcript.data", data: { data } }
  return { do: "emit-sdk-event", type: "realtime-event", payload }
}

/** On the wall clock, which the page shares with this process. */
const whenPainted = (page: Page, text: string): Promise<number> =>
  page.evaluate(async (text) => {
    const nextFrame = () => new Promise(requestAnimationFrame)
    const transcript = document.querySelector('[aria-label="Transcript lines"]')!
    while (!transcript.textContent.includes(text)) await nextFrame()
    await nextFrame()
    return Date.now()
  }, text)

/** From the recording SDK's event, through the main process and the backend, to the row on the screen. */
export const benchTranscriptLatency = async (): Promise<void> => {
  const home = mkdtempSync(join(tmpdir(), "orvo-bench-"))
  const backend = await startBackend({ webAppFolder: join(ROOT, "build/dist") })
  backend.setFlag("on_call_actions_enabled", true)
  const env = { ORVO_DEV_HERMETIC_TOKEN: backend.accessTokenOf(MARA.id) }
  const options = { chromium: requireChromium(), home, user: MARA.id, env, testDriver: true, output: "pipe" } as const
  const desktop = await launchOrvo(backend, options)
  try {
    const page = await (await driveDesktop(desktop)).pageAt("orvo://desktop/")
    while (!(await desktop.describe()).calls.isDetecting) await sleep(50)
    await desktop.perform({ do: "start-call", script: SILENT_CALL })
    await page.getByRole("button", { name: "See the live transcript" }).click({ timeout: 60_000 })
    await page.getByRole("region", { name: "Transcript lines" }).waitFor()

    const [latencies, commands]: [Array<number>, Array<number>] = [[], []]
    for (let round = 0; round < ROUNDS; round++) {
      const text = `This is line ${round}.`
      const painted = whenPainted(page, text)
      await sleep(PAUSE_MS)
      const start = Date.now()
      await desktop.perform(heard(text))
      commands.push(Date.now() - start)
      latencies.push((await painted) - start)
    }
    const worst = Math.max(...latencies)
    console.log(
      `Live transcript, from the SDK's event to the painted row: median ${median(latencies)} ms, worst ${worst} ms`,
    )
    console.log(`  of ${ROUNDS} lines; making the SDK report one takes ${median(commands)} ms of it`)
  } finally {
    desktop.process.kill("SIGKILL")
    await desktop.exited
    await backend.stop()
    rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  }
}
