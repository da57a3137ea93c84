import { MARA, PILOT_REVIEW } from "./call-script.ts"
import type { RecordingSdkControl, Timing } from "./recording-sdk.ts"

/** Environment variables that make the simulated SDK start one call by itself, and speak in the practice call. */
export const WITH_OPENING_CALL = { LOCAL_RECORDING_SDK_OPENING_CALL: "1" } as const

const DELAY_MS = 5000

/** Starts one call soon after the app has begun to detect Mara's calls, to show new users what the app does. */
export const playOpeningCall = (
  control: RecordingSdkControl,
  schedule: Timing["schedule"],
  say: (line: string) => void,
): void => {
  const { endsAt, window } = PILOT_REVIEW
  const stopWatching = control.onChange(() => {
    if (!control.isDetecting() || control.user() !== MARA.name) return // Idris has no such meeting.
    stopWatching()
    schedule(() => {
      if (control.callsUnderWay().length > 0) return // The user has already started a call.
      say(`\n  A simulated call begins: "${window.title}". It lasts ${Math.round(endsAt / 1000)} seconds.\n`)
      control.startCall(PILOT_REVIEW)
    }, DELAY_MS)
  })
}
