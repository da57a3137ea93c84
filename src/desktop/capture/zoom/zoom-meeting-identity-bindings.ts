import { Clock, Duration, Effect, Schedule, Schema, Semaphore } from "effect"
import { ZoomIdentityNativeFailure } from "#contract/meetings/zoom-identity.ts"
import { logWarning } from "../../common/log-lines.ts"
import type { ZoomMeetingIdentityAddon, ZoomMeetingIdentityAddonResult } from "../native/zoom-meeting-identity-addon.ts"

const NATIVE_CALL_TIMEOUT = Duration.seconds(5)
/** Time for the module to put the user's clipboard back and answer before anybody gives up on it. */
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

const lasting = (reason: ZoomIdentityNativeFailure, message: string) => ({ message, reason, transient: false })
const passing = (reason: ZoomIdentityNativeFailure, message: string) => ({ message, reason, transient: true })

const describeResult = (result: ZoomMeetingIdentityAddonResult, value: "url" | "topic") =>
  ({
    ok: lasting("native_error", `The Zoom meeting identity addon reported ok without a ${value}`),
    busy: passing("call_in_flight", "Another Zoom meeting identity call was still in flight"),
    "zoom-not-running": lasting("zoom_not_running", "Zoom is not running"),
    "accessibility-not-trusted": lasting("accessibility_denied", "Accessibility permission not granted"),
    "menu-item-unavailable": lasting(
      "menu_item_unavailable",
      "Zoom's Copy invite link menu item is absent or disabled",
    ),
    "menu-search-incomplete": passing(
      "menu_item_unavailable",
      "The search for Zoom's Copy invite link menu item ran out of time",
    ),
    "deadline-exhausted": lasting("deadline_exhausted", "Too little of the deadline was left to attempt the Zoom read"),
    "clipboard-unchanged": passing(
      "clipboard_unchanged",
      "Zoom did not write the invite link to the clipboard in time",
    ),
    "clipboard-uncapturable": lasting(
      "clipboard_uncapturable",
      "The clipboard could not be saved in full, so Zoom was not pressed",
    ),
    "topic-not-visible": passing("topic_not_visible", "Zoom's meeting topic button is not in the accessibility tree"),
    "info-button-unavailable": lasting(
      "info_panel_unavailable",
      "Zoom's meeting-info button is not in the accessibility tree",
    ),
    "info-panel-unavailable": lasting("info_panel_unavailable", "Zoom did not open its Meeting info panel"),
    "link-not-visible": lasting("link_not_visible", "Zoom's Meeting info panel published no invite link"),
    "native-error": lasting("native_error", `The Zoom meeting identity addon could not read the ${value}`),
  })[result]

const lastingError = (reason: ZoomIdentityNativeFailure, message: string) =>
  new ZoomMeetingIdentityError({ ...lasting(reason, message), clipboardHoldMs: null })

const logNoValue =
  (operation: string) =>
  ({ clipboardHoldMs, reason, transient }: ZoomMeetingIdentityError) =>
    logWarning(`${operation} did not produce a value`, { reason, transient, clipboardHoldMs })

/** Reads from the Zoom application, one native call at a time, each with its limit and its retries. */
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
      Effect.mapError(({ message }) => lastingError("native_error", `${operation} failed: ${message}`)),
      Effect.timeoutOrElse({
        duration: timeout,
        orElse: () => lastingError("native_error", `${operation} timed out after ${Duration.toSeconds(timeout)}s`),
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
          // Only where Zoom was not pressed yet: a second press would take the user's clipboard again.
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
    Effect.fail(lastingError("platform_unsupported", `Zoom meeting identity is unsupported on ${process.platform}`))
  return { isSupported: false, copyInviteLink: refuse, readMeetingTopic: refuse }
}
