import { Clock, Duration, Effect, Schedule, Schema, Semaphore } from "effect"
import { ZoomIdentityNativeFailure } from "#contract/meetings/zoom-identity.ts"
import { logWarning } from "../../common/log-lines.ts"
import type { ZoomMeetingIdentityAddon, ZoomMeetingIdentityAddonResult } from "../native/zoom-meeting-identity-addon.ts"

const NATIVE_CALL_TIMEOUT = Duration.seconds(5)
/** Leaves the module time to restore the user's clipboard and answer before the call times out. */
const NATIVE_DEADLINE_MARGIN = Duration.millis(500)
const COPY_RETRY_SPACING = Duration.millis(200)
const TOPIC_RETRY_INTERVAL = Duration.millis(200)
const TOPIC_RETRY_WINDOW = Duration.seconds(3)

const LINK_COPY = "Zoom invite link copy"
const TOPIC_READ = "Zoom meeting topic read"

export class ZoomMeetingIdentityError extends Schema.TaggedError<ZoomMeetingIdentityError>()(
  "ZoomMeetingIdentityError",
  {
    message: Schema.String,
    reason: ZoomIdentityNativeFailure,
    transient: Schema.Boolean,
    clipboardHoldMs: Schema.NullOr(Schema.Number),
  },
) {}

/** `deadlineAtMs` is the wall-clock time by which the whole read must end. */
export interface ZoomMeetingIdentityBindings {
  readonly isSupported: boolean
  readonly copyInviteLink: (
    deadlineAtMs: number,
  ) => Effect.Effect<{ readonly link: string; readonly clipboardHoldMs: number }, ZoomMeetingIdentityError>
  readonly readMeetingTopic: (deadlineAtMs: number) => Effect.Effect<string, ZoomMeetingIdentityError>
}

const permanentFailure = (reason: ZoomIdentityNativeFailure, message: string) => ({ message, reason, transient: false })
const transientFailure = (reason: ZoomIdentityNativeFailure, message: string) => ({ message, reason, transient: true })

const describeResult = (result: ZoomMeetingIdentityAddonResult, value: "url" | "topic") =>
  ({
    ok: permanentFailure("native_error", `The Zoom meeting identity addon reported ok without a ${value}`),
    busy: transientFailure("call_in_flight", "Another Zoom meeting identity call was still in flight"),
    "zoom-not-running": permanentFailure("zoom_not_running", "Zoom is not running"),
    "accessibility-not-trusted": permanentFailure("accessibility_denied", "Accessibility permission not granted"),
    "menu-item-unavailable": permanentFailure(
      "menu_item_unavailable",
      "Zoom's Copy invite link menu item is absent or disabled",
    ),
    "menu-search-incomplete": transientFailure(
      "menu_item_unavailable",
      "The search for Zoom's Copy invite link menu item ran out of time",
    ),
    "deadline-exhausted": permanentFailure(
      "deadline_exhausted",
      "Too little of the deadline was left to attempt the Zoom read",
    ),
    "clipboard-unchanged": transientFailure(
      "clipboard_unchanged",
      "Zoom did not write the invite link to the clipboard in time",
    ),
    "clipboard-uncapturable": permanentFailure(
      "clipboard_uncapturable",
      "The clipboard could not be saved in full, so Zoom was not pressed",
    ),
    "topic-not-visible": transientFailure(
      "topic_not_visible",
      "Zoom's meeting topic button is not in the accessibility tree",
    ),
    "info-button-unavailable": permanentFailure(
      "info_panel_unavailable",
      "Zoom's meeting-info button is not in the accessibility tree",
    ),
    "info-panel-unavailable": permanentFailure("info_panel_unavailable", "Zoom did not open its Meeting info panel"),
    "link-not-visible": permanentFailure("link_not_visible", "Zoom's Meeting info panel published no invite link"),
    "native-error": permanentFailure("native_error", `The Zoom meeting identity addon could not read the ${value}`),
  })[result]

const permanentError = (reason: ZoomIdentityNativeFailure, message: string) =>
  new ZoomMeetingIdentityError({ ...permanentFailure(reason, message), clipboardHoldMs: null })

const logNoValue =
  (operation: string) =>
  ({ clipboardHoldMs, reason, transient }: ZoomMeetingIdentityError) =>
    logWarning(`${operation} did not produce a value`, { reason, transient, clipboardHoldMs })

/** Reads a meeting's link and topic from the Zoom app, one call at a time, with time limits and retries. */
export const makeZoomMeetingIdentityBindings = ({
  addon,
  timeout = NATIVE_CALL_TIMEOUT,
  zoomTarget,
}: {
  readonly addon: ZoomMeetingIdentityAddon
  readonly zoomTarget: string
  readonly timeout?: Duration.Input
}): ZoomMeetingIdentityBindings => {
  const oneAtATime = Semaphore.makeUnsafe(1)

  const callModule = <A>(
    operation: string,
    read: (target: string, deadlineMs: number) => Effect.Effect<A, { readonly message: string }>,
    deadlineAtMs: number,
  ) =>
    Clock.currentTimeMillis.pipe(
      Effect.map((now) => Math.min(deadlineAtMs - now, Duration.toMillis(timeout))),
      Effect.flatMap((leftMs) => read(zoomTarget, Math.max(0, leftMs - Duration.toMillis(NATIVE_DEADLINE_MARGIN)))),
      Effect.mapError(({ message }) => permanentError("native_error", `${operation} failed: ${message}`)),
      Effect.timeoutOrElse({
        duration: timeout,
        orElse: () => permanentError("native_error", `${operation} timed out after ${Duration.toSeconds(timeout)}s`),
      }),
      oneAtATime.withPermit,
    )

  return {
    isSupported: true,
    copyInviteLink: (deadlineAtMs) =>
      callModule(LINK_COPY, addon.copyInviteLink, deadlineAtMs).pipe(
        Effect.flatMap(({ clipboardHoldMs, result, url }) =>
          result === "ok" && url !== null
            ? Effect.succeed({ link: url, clipboardHoldMs })
            : new ZoomMeetingIdentityError({ ...describeResult(result, "url"), clipboardHoldMs }),
        ),
        Effect.retry({
          times: 1,
          schedule: Schedule.spaced(COPY_RETRY_SPACING),
          // Retries only if Zoom's menu item wasn't pressed: a second press would overwrite the clipboard again.
          while: ({ reason, transient }) =>
            transient && (reason === "call_in_flight" || reason === "menu_item_unavailable"),
        }),
        Effect.tapError(logNoValue(LINK_COPY)),
      ),
    readMeetingTopic: (deadlineAtMs) =>
      callModule(TOPIC_READ, addon.readMeetingTopic, deadlineAtMs).pipe(
        Effect.flatMap(({ result, topic }) =>
          result === "ok" && topic !== null
            ? Effect.succeed(topic)
            : new ZoomMeetingIdentityError({ ...describeResult(result, "topic"), clipboardHoldMs: null }),
        ),
        Effect.retry({
          schedule: Schedule.spaced(TOPIC_RETRY_INTERVAL).pipe(Schedule.upTo({ duration: TOPIC_RETRY_WINDOW })),
          while: ({ reason }) => reason === "topic_not_visible" || reason === "call_in_flight",
        }),
        Effect.tapError(logNoValue(TOPIC_READ)),
      ),
  }
}

export const makeInertZoomMeetingIdentityBindings = (): ZoomMeetingIdentityBindings => {
  const refuse = () =>
    Effect.fail(permanentError("platform_unsupported", `Zoom meeting identity is unsupported on ${process.platform}`))
  return { isSupported: false, copyInviteLink: refuse, readMeetingTopic: refuse }
}
