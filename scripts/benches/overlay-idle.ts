import { ROOM_NOISE, SPEECH, startOverlayDesktop } from "#overlay-renderer/on-the-shell/overlay-desktop.fixture.ts"
import { aRowPill } from "#overlay-renderer/payloads.fixture.ts"
import { startStopwatch } from "./support/main-thread.ts"

const SPAN_MS = 4000
/** The wave has risen or fallen by then, and the work of loading the page is done. */
const LEAD_IN_MS = 3000

/** The processor time of the pill's page, which is on screen for every minute of every call. */
export const benchOverlayIdle = async (): Promise<void> => {
  const stage = await startOverlayDesktop()
  try {
    await stage.manager("showPill", aRowPill())
    const page = await stage.page()
    const stopwatch = await startStopwatch(page)

    const measure = async (name: string, sound: (ms: number) => Promise<void>): Promise<void> => {
      await sound(LEAD_IN_MS)
      await stopwatch.lap()
      await sound(SPAN_MS)
      const spent = await stopwatch.lap()
      const perSecond = (ms: number) => ((1000 * ms) / spent.passed).toFixed(1)
      console.log(`  ${name}: ${perSecond(spent.process)} (main thread ${perSecond(spent.mainThread)})`)
    }

    console.log("Overlay page with the pill: milliseconds of processor time a second")
    await measure("during speech", (ms) => stage.play(SPEECH, ms))
    await measure("in a room whose noise keeps levels coming", (ms) => stage.play(ROOM_NOISE, ms))
    // In silence the main process sends one last 0 and then nothing.
    await stage.manager("sendPillLevel", 0)
    await measure("in silence", (ms) => page.waitForTimeout(ms))
  } finally {
    await stage.stop()
  }
}
