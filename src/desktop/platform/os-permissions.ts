import { Effect, Schema } from "effect"
import { systemPreferences } from "electron"

export class MicrophonePromptError extends Schema.TaggedError<MicrophonePromptError>()("MicrophonePromptError", {
  message: Schema.String,
}) {}

/** What the OS tells of the app's rights. Windows knows only the microphone's status, and Linux none of these. */
export interface OsPermissions {
  readonly microphoneStatus: () => string
  /** Shows the OS prompt and answers whether access was granted. */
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
