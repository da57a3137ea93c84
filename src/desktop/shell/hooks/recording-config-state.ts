import { Effect } from "effect"

export const DEFAULT_RECORDING_ENABLED = true

export interface RecordingConfigState {
  readonly set: (config: { readonly recordingEnabled: boolean }) => Effect.Effect<void>
  readonly isRecordingEnabled: () => boolean
}

/** The backend's kill switch for recording, as the web app relays it. */
export const makeRecordingConfigState = <E>(deps: {
  readonly stopActiveRecording: () => Effect.Effect<unknown, E>
}): RecordingConfigState => {
  let isEnabled = DEFAULT_RECORDING_ENABLED
  return {
    set: Effect.fnUntraced(function* ({ recordingEnabled }) {
      const isSwitchedOff = isEnabled && !recordingEnabled
      isEnabled = recordingEnabled
      if (!isSwitchedOff) return
      yield* Effect.catch(deps.stopActiveRecording(), (error) =>
        Effect.logWarning("RecordingConfigState: failed to stop active recording on kill-switch", error),
      )
    }),
    isRecordingEnabled: () => isEnabled,
  }
}
