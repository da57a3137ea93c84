import { Effect } from "effect"
import { type RecallSdk, RecallSdkError } from "../recall-sdk.ts"

/** How simulated stop requests fail; null turns the simulation off. */
export type FailNativeStopMode = "reject" | "timeout" | null

const modeOf = (text: string | undefined): FailNativeStopMode => (text === "reject" || text === "timeout" ? text : null)

/** `env` is the value of `ORVO_DEBUG_FAIL_NATIVE_STOP`. */
export const resolveFailNativeStopMode = (build: {
  readonly isPackaged: boolean
  readonly env: string | undefined
}): FailNativeStopMode => (build.isPackaged ? null : modeOf(build.env))

export const parseFailNativeStopCommand = (text: string | null): FailNativeStopMode => modeOf(text?.trim())

/** For development builds: makes the SDK refuse or ignore stop requests, to show how the app handles that. */
export const wrapRecallSdkForFailedStop = (sdk: RecallSdk, currentMode: () => FailNativeStopMode): RecallSdk => ({
  ...sdk,
  stopRecording: (request) =>
    Effect.suspend(() => {
      const mode = currentMode()
      if (mode === null) return sdk.stopRecording(request)
      if (mode === "timeout") return Effect.never
      const message = "ORVO_DEBUG_FAIL_NATIVE_STOP=reject: simulated native stop rejection"
      return Effect.fail(new RecallSdkError({ message }))
    }),
})
