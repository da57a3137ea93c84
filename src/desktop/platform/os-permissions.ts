import { Effect, Schema } from "effect"
import { systemPreferences } from "electron"

export class MicrophonePromptError extends Schema.TaggedError<MicrophonePromptError>()("MicrophonePromptError", {
  message: Schema.String,
}) {}

/** The app's permissions as the OS reports them. Windows reports only the microphone's status, Linux nothing. */
export interface OsPermissions {
  readonly microphoneStatus: () => string
  /** Shows the OS prompt, and returns whether access was granted. */
  readonly askForMicrophone: Effect.Effect<boolean, MicrophonePromptError>
  readonly isAccessibilityTrusted: (options: { readonly prompt: boolean }) => boolean
}

export const osPermissions: OsPermissions = {
  microphoneStatus: () => systemPreferences.getMediaAccessStatus("microphone"),
  askForMicrophone: Effect.tryPromise({
    try: () => systemPreferences.askForMediaAccess("microphone"),
    catch: (cause) => new MicrophonePromptError({ message: String(cause) }),
  }),
  isAccessibilityTrusted: ({ prompt }) => systemPreferences.isTrustedAccessibilityClient(prompt),
}
