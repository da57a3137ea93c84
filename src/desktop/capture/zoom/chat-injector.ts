/*
 * Decides whether the notice may be posted, and hands it to the bindings if so.
 * `injectNotification` first checks the two platforms, then the accessibility permission, and a
 * failed check ends the effect with a typed error. The bindings' own result is passed on
 * unchanged, so callers get one error type for both.
 */
import { Effect } from "effect"
import { ChatInjectionError } from "#contract/capture/capture-errors.ts"
import { RECORDING_CONSENT_MESSAGE } from "../consent/disclosure-texts.ts"
import type { PermissionService } from "../permissions/permission-service.ts"
import { type ChatInjectionBindings, type ChatNoticeConfirmation, resultToError } from "./chat-injection-bindings.ts"
import { supportsChatInjection } from "./zoom-target.ts"

export interface ChatInjector {
  readonly isSupported: (meetingPlatform: string) => boolean
  readonly injectNotification: (meetingPlatform: string) => Effect.Effect<ChatNoticeConfirmation, ChatInjectionError>
}

/** Posts the recording notice in the chat of a Zoom meeting. */
export const makeChatInjector = ({
  bindings,
  message = RECORDING_CONSENT_MESSAGE,
  permissions,
}: {
  readonly bindings: ChatInjectionBindings
  readonly permissions: Pick<PermissionService, "isGranted">
  readonly message?: string
}): ChatInjector => {
  const isSupported = (meetingPlatform: string) =>
    supportsChatInjection(bindings.platform) && meetingPlatform === "zoom"

  const injectNotification = Effect.fnUntraced(function* (meetingPlatform: string) {
    if (!isSupported(meetingPlatform)) {
      return yield* new ChatInjectionError({
        message: `Chat injection not supported for ${meetingPlatform} on ${bindings.platform}`,
        reason: "platform_unsupported",
      })
    }
    // Uses the error for the native result of the same name, so a permission missing here looks to
    // callers like one that the module finds missing.
    if (!permissions.isGranted("accessibility")) return yield* resultToError("accessibility-not-trusted")
    return yield* bindings.injectZoomChat(message)
  })

  return { isSupported, injectNotification }
}
