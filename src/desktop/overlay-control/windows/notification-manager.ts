import { Effect } from "effect"
import type { CallCardModel } from "#contract/overlay/call-card.ts"
import type { NotificationOverlayVariant } from "#contract/overlay/overlay.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { toastPayload } from "./toast-payload.ts"
import { NOTICE_DISMISS_MS, type ToastOptions, type ToastWindow } from "./toast-window.ts"

const notificationKindToVariant = {
  recording_stopped: "info_only",
  call_card: "call_card",
  consent_card: "call_card",
  manual_start_blocked: "info_only",
  recording_notice_failed: "info_only",
  recording_still_active: "still_recording",
  recording_stop_failed: "stop_failed",
  recording_pause_failed: "info_only",
  recording_resume_failed: "info_only",
} as const satisfies Record<string, NotificationOverlayVariant>

export type NotificationKind = keyof typeof notificationKindToVariant

export interface NotificationContent {
  readonly title: string
  readonly body: string
  readonly meetingTitle?: string | null | undefined
  readonly meetingLink?: string | null | undefined
  readonly calendarEventId?: string | null | undefined
  readonly callCard?: CallCardModel | null | undefined
}

export interface NotificationManager {
  /** Shows the toast in the background; a failure is logged and never reaches the caller. */
  readonly notify: (
    kind: NotificationKind,
    content: NotificationContent,
    options?: Pick<ToastOptions, "stillWanted">,
  ) => void
}

export const makeNotificationManager = ({
  overlay,
  runFork,
}: {
  readonly overlay: Pick<ToastWindow, "show">
  readonly runFork: RunFork
}): NotificationManager => ({
  notify: (kind, content, options) => {
    const variant = notificationKindToVariant[kind]
    // Only toasts without a button are dismissed automatically.
    const autoDismissMs = variant === "info_only" ? NOTICE_DISMISS_MS : undefined
    runFork(
      Effect.catch(overlay.show(toastPayload(variant, content), autoDismissMs, options), (error) =>
        Effect.logError("Overlay notification show failed").pipe(
          Effect.annotateLogs({ error, kind, failure: error.kind }),
        ),
      ),
    )
  },
})
