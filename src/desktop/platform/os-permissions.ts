import { Effect, Schema } from "effect"
import { desktopCapturer, systemPreferences } from "electron"

export class MicrophonePromptError extends Schema.TaggedError<MicrophonePromptError>()("MicrophonePromptError", {
  message: Schema.String,
}) {}

/** The app's permissions as the OS reports them. Windows reports only the microphone's status, Linux nothing. */
export interface OsPermissions {
  readonly microphoneStatus: () => string
  /** Shows the OS prompt, and returns whether access was granted. */
  readonly askForMicrophone: Effect.Effect<boolean, MicrophonePromptError>
  readonly isAccessibilityTrusted: (options: { readonly prompt: boolean }) => boolean
  /** macOS only. */
  readonly isScreenRecordingGranted: () => boolean
  /** macOS only. Shows the OS prompt the first time, and doesn't wait for the answer. */
  readonly askForScreenRecording: Effect.Effect<void>
}

export const osPermissions: OsPermissions = {
  microphoneStatus: () => systemPreferences.getMediaAccessStatus("microphone"),
  askForMicrophone: Effect.tryPromise({
    try: () => systemPreferences.askForMediaAccess("microphone"),
    catch: (cause) => new MicrophonePromptError({ message: String(cause) }),
  }),
  isAccessibilityTrusted: ({ prompt }) => systemPreferences.isTrustedAccessibilityClient(prompt),
  isScreenRecordingGranted: () => systemPreferences.getMediaAccessStatus("screen") === "granted",
  // macOS asks when an app first looks for screens to capture. Until it may, the search fails.
  askForScreenRecording: Effect.ignore(
    Effect.tryPromise(() => desktopCapturer.getSources({ types: ["screen"], thumbnailSize: { width: 0, height: 0 } })),
  ),
}
