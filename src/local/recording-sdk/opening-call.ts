import { PILOT_REVIEW } from "./call-script.ts"
import type { RecordingSdkControl, Timing } from "./recording-sdk.ts"

/** In the app's environment, it has the stand-in play one call by itself, and speak in the practice call. */
export const WITH_OPENING_CALL = { LOCAL_RECORDING_SDK_OPENING_CALL: "1" } as const

const DELAY_MS = 5000

/** Shows a newcomer what the app is for: one call, soon after the app has begun to look for calls. */
export const playOpeningCall = (
  control: RecordingSdkControl,
  schedule: Timing["schedule"],
  say: (line: string) => void,
): void => {
  const { endsAt, window } = PILOT_REVIEW
  const stopWatching = control.onChange(() => {
    if (!control.isDetecting()) return
    stopWatching()
    schedule(() => {
      if (control.callsUnderWay().length > 0) return // Somebody was quicker.
      say(`\n  A simulated call begins: "${window.title}". It lasts ${Math.round(endsAt / 1000)} seconds.\n`)
      control.startCall(PILOT_REVIEW)
    }, DELAY_MS)
  })
}
