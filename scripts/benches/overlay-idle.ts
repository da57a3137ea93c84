import { ROOM_NOISE, SPEECH, startOverlayDesktop } from "#overlay-renderer/on-the-shell/overlay-desktop.fixture.ts"
import { aRowPill } from "#overlay-renderer/payloads.fixture.ts"

const SPAN_MS = 4000
/** The wave has risen or fallen by then, and the work of loading the page is done. */
const LEAD_IN_MS = 3000

/** The processor time of the pill's page, which is on screen for every minute of every call. */
export const benchOverlayIdle = async (): Promise<void> => {
  const stage = await startOverlayDesktop()
  try {
    await stage.manager("showPill", aRowPill())
    const page = await stage.page()
    const session = await page.context().newCDPSession(page)
    await session.send("Performance.enable")

    const clocks = async () => {
      const { metrics } = await session.send("Performance.getMetrics")
      const seconds = (wanted: string) => metrics.find(({ name }) => name === wanted)!.value
      return { used: seconds("ProcessTime"), passed: seconds("Timestamp") }
    }

    /** Milliseconds of processor time for each second. */
    const costOf = async (sound: (ms: number) => Promise<void>): Promise<number> => {
      await sound(LEAD_IN_MS)
      const before = await clocks()
      await sound(SPAN_MS)
      const after = await clocks()
      return (1000 * (after.used - before.used)) / (after.passed - before.passed)
    }

    const speech = await costOf((ms) => stage.play(SPEECH, ms))
    const noise = await costOf((ms) => stage.play(ROOM_NOISE, ms))
    // In silence the main process sends one last 0 and then nothing.
    await stage.manager("sendPillLevel", 0)
    const silence = await costOf((ms) => page.waitForTimeout(ms))

    console.log(`Idle overlay page: ${(silence / speech).toFixed(2)} times its processor time during speech`)
    console.log(`  in a room whose noise keeps levels coming: ${(noise / speech).toFixed(2)} times`)
    console.log(`  ms a second: silence ${silence.toFixed(1)}, noise ${noise.toFixed(1)}, speech ${speech.toFixed(1)}`)
  } finally {
    await stage.stop()
  }
}
