import { Effect, Schema } from "effect"
import { OverlayActionPayload, type RoutedOverlayAction, ToastAction } from "#contract/overlay/overlay.ts"
import { makeListenerRegistry, type Unsubscribe } from "../../common/listener-registry.ts"
import type { CallPanel } from "./call-panel.ts"
import type { PillGestures } from "./pill-gestures.ts"
import { makePillWindow, type PillWindow, type PillWindowDeps } from "./pill-window.ts"
import { makeToastWindow, type ToastWindow, type ToastWindowDeps } from "./toast-window.ts"
import { makeVerifiedSenderDecode, type SenderId } from "./verified-sender-decode.ts"

/** Owns all overlay windows: the toast, and the pill with its call panel. */
export interface NotificationOverlayManager extends ToastWindow, PillWindow, PillGestures, CallPanel {
  readonly onAction: (listener: (action: RoutedOverlayAction) => void) => Unsubscribe
  /** Passes a click on to the listeners, if it comes from the window that has such a button. */
  readonly handleAction: (payload: unknown, senderId: SenderId) => void
  /** Applies the current setting for screen captures to the open windows. */
  readonly applyCaptureVisibility: () => void
  /** Closes all windows for good: nothing can be shown afterwards. */
  readonly destroyAll: () => void
}

export type NotificationOverlayManagerDeps = ToastWindowDeps & PillWindowDeps

const decodeAction = Schema.decodeUnknownResult(OverlayActionPayload)
const isToastAction = Schema.is(ToastAction)

export const makeNotificationOverlayManager = (deps: NotificationOverlayManagerDeps): NotificationOverlayManager => {
  const toast = makeToastWindow(deps)
  const pill = makePillWindow(deps)
  const actionListeners = makeListenerRegistry<RoutedOverlayAction>()
  const verify = makeVerifiedSenderDecode(deps.runFork)

  const reject = (text: string, annotations: Record<string, unknown>): void =>
    void deps.runFork(Effect.logWarning(text).pipe(Effect.annotateLogs(annotations)))

  const handleAction = (payload: unknown, senderId: SenderId): void => {
    const click = verify(
      payload,
      senderId,
      (id) => toast.ownsSender(id) || pill.ownsSender(id),
      decodeAction,
      "Rejected overlay action from an unrecognized sender",
      "Rejected malformed overlay action",
    )
    if (click === null) return
    const { action, variant, ...card } = click
    if (!(isToastAction(action) ? toast : pill).ownsSender(senderId)) {
      return reject("Rejected overlay action from a cross-slot sender", { action, senderWebContentsId: senderId })
    }
    if (!isToastAction(action)) return actionListeners.emit({ kind: "pill", action })
    if (variant === null) return reject("Rejected overlay toast action with no variant", { action })
    actionListeners.emit({ kind: "toast", action, variant, ...card })
  }

  return {
    ...toast.operations,
    ...pill.operations,
    ...pill.gestures,
    ...pill.panel,
    onAction: actionListeners.add,
    handleAction,
    applyCaptureVisibility: () => {
      for (const owner of [toast, pill]) owner.currentWindow()?.setContentProtection(!deps.overlayCaptureVisible())
    },
    destroyAll: () => {
      toast.dispose()
      pill.dispose()
    },
  }
}
