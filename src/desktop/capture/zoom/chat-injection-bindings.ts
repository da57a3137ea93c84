/*
 * Sends a message to Zoom's chat through the native addon and sorts the outcome into a
 * confirmation or a `ChatInjectionError`. A message must pass the platform and empty-text checks,
 * then waits for the single permit, and the native call runs under a time limit whose expiry also
 * asks the addon to cancel. A result other than "ok" is logged with the addon's diagnostics before
 * it becomes "unverified" or an error.
 */
import { Duration, Effect, Semaphore } from "effect"
import { ChatInjectionError, type ChatInjectionFailureReason } from "#contract/capture/capture-errors.ts"
import { logWarning } from "../../common/log-lines.ts"
import {
  type ChatInjectionAddon,
  type ChatInjectionAddonResult,
  makeInertChatInjectionAddon,
} from "../native/chat-injection-addon.ts"
import { resolveZoomTarget } from "./zoom-target.ts"

const NATIVE_CALL_TIMEOUT = Duration.seconds(30)

/** Whether the notice was found in the chat after it was sent. */
export type ChatNoticeConfirmation = "verified" | "unverified"

export interface ChatInjectionBindings {
  readonly platform: string
  readonly injectZoomChat: (message: string) => Effect.Effect<ChatNoticeConfirmation, ChatInjectionError>
}

/**
 * Leaves out the two results that mean the notice was sent. `FAILURES` must have an entry for each
 * of the others, or it doesn't compile.
 */
type UndeliveredResult = Exclude<ChatInjectionAddonResult, "ok" | "ok-unverified">

/** A failure is transient only if nothing was typed, so that a retry can't post the notice twice. */
const FAILURES: Record<
  UndeliveredResult,
  { readonly message: string; readonly reason: ChatInjectionFailureReason; readonly transient?: true }
> = {
  busy: { message: "Another Zoom chat injection was still in flight", reason: "injection_in_flight" },
  "zoom-not-running": { message: "Zoom is not running", reason: "zoom_not_running" },
  "chat-could-not-open": { message: "Could not confirm the Zoom chat panel opened", reason: "chat_not_open" },
  "composer-not-ready": {
    message: "The Zoom chat panel is open but its compose field has not rendered yet",
    reason: "chat_not_open",
    transient: true,
  },
  "timed-out": {
    message: "Zoom chat injection ran out of time before typing the notice",
    reason: "injection_error",
    transient: true,
  },
  "injection-failed": {
    message: "Could not set or send the notice via the chat compose field",
    reason: "injection_error",
  },
  "accessibility-not-trusted": { message: "Accessibility permission not granted", reason: "accessibility_denied" },
}

export const resultToError = (result: UndeliveredResult): ChatInjectionError => new ChatInjectionError(FAILURES[result])

/**
 * For a native call that fails or runs out of time. Such an error isn't marked transient, because
 * the notice may have been typed by then.
 */
const injectionError = (message: string) => new ChatInjectionError({ message, reason: "injection_error" })

/** Types messages into Zoom's chat, one at a time and with a time limit. */
export const makeChatInjectionBindings = ({
  cancelInjection,
  injectChat = makeInertChatInjectionAddon().injectChat,
  lastDiagnostics,
  platform,
}: Partial<ChatInjectionAddon> & { readonly platform: string }): ChatInjectionBindings => {
  // The permit belongs to this one bindings object, so two objects made here wouldn't wait for
  // each other.
  const oneAtATime = Semaphore.makeUnsafe(1)

  // Detached, because a module that hangs may not answer this call either. The injection has failed in any case.
  const cancel = Effect.suspend(() =>
    cancelInjection ? Effect.forkDetach(Effect.ignore(cancelInjection()), { startImmediately: true }) : Effect.void,
  )

  // The order of the steps matters. `onInterrupt` sits inside the timeout, so that the timeout's
  // interruption of the call triggers the cancel. Errors are mapped before the timeout is added,
  // so its message doesn't get the "failed" prefix. `suspend` delays the native call until the
  // effect runs, which is after the permit is granted.
  const inject = (target: string, message: string) =>
    Effect.suspend(() => injectChat(target, message)).pipe(
      Effect.onInterrupt(() => cancel),
      Effect.mapError((error) => injectionError(`Zoom chat injection failed: ${error.message}`)),
      Effect.timeoutOrElse({
        duration: NATIVE_CALL_TIMEOUT,
        orElse: () => injectionError(`Zoom chat injection timed out after ${Duration.toSeconds(NATIVE_CALL_TIMEOUT)}s`),
      }),
    )

  // Also runs for "ok-unverified", where the notice was sent but not found. Empty diagnostics are
  // left out of the log entry.
  const logImperfectResult = Effect.fnUntraced(function* (result: ChatInjectionAddonResult) {
    // Diagnostics only add detail to the warning: their failure must not turn a sent notice into a failed one.
    const diagnostics = lastDiagnostics ? yield* Effect.orElseSucceed(lastDiagnostics(), () => "") : ""
    yield* logWarning(
      result === "ok-unverified"
        ? "Zoom chat injection sent, but the notice was not found in the chat message list"
        : "Zoom chat injection did not deliver the notice",
      { result, ...(diagnostics !== "" && { diagnostics }) },
    )
  })

  const injectZoomChat = Effect.fnUntraced(function* (
    message: string,
  ): Effect.fn.Return<ChatNoticeConfirmation, ChatInjectionError> {
    // Both checks come before the permit, so an unsupported platform or a blank message fails at
    // once, even while another injection is running.
    const target = resolveZoomTarget(platform)
    if (target === undefined) {
      const unsupported = `Chat injection unsupported on ${platform}`
      return yield* new ChatInjectionError({ message: unsupported, reason: "platform_unsupported" })
    }
    // Whitespace alone counts as empty, but a message that passes is sent untrimmed.
    if (message.trim() === "") {
      return yield* new ChatInjectionError({ message: "Recording notice is empty", reason: "empty_message" })
    }
    // The time limit is part of `inject`, so waiting for the permit doesn't use up any of the 30
    // seconds.
    const result = yield* oneAtATime.withPermit(inject(target, message))
    if (result === "ok") return "verified"
    // Has to come before the next line, where an undelivered result ends the generator with its
    // error.
    yield* logImperfectResult(result)
    // An unverified notice is a success with a weaker answer, so a caller that retries on errors
    // won't post it again.
    return result === "ok-unverified" ? "unverified" : yield* resultToError(result)
  })

  return { platform, injectZoomChat }
}
