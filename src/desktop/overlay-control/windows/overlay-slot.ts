import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { Cancel, Schedule } from "../../common/timers.ts"
import type { OverlayWindowHandle } from "../../platform/overlay-window.ts"
import type { SenderId } from "./verified-sender-decode.ts"

type DestroyReason = "evicted" | "owner_dismiss" | "teardown"

/** Holds at most one live overlay window. */
export interface OverlaySlot {
  readonly current: () => OverlayWindowHandle | null
  readonly ownsSender: (senderId: SenderId) => boolean
  readonly isDismissing: () => boolean
  /**
   * Replaces the current window, which is destroyed at once. `onEvicted` is called if the new one is later replaced
   * without having been dismissed.
   */
  readonly adopt: (window: OverlayWindowHandle, onEvicted?: () => void) => void
  /** Lets the page play its exit animation, then destroys the window. */
  readonly dismiss: () => void
  /** Cancels a running exit. Returns whether there was one, since its page must then be shown again. */
  readonly cancelDismiss: () => boolean
  readonly scheduleAutoDismiss: (window: OverlayWindowHandle, ms: number) => void
  readonly tearDown: () => void
}

export const makeOverlaySlot = (options: {
  readonly scheduleTimeout: Schedule
  readonly exitDurationMs: number
  readonly onDismissStarting?: () => void
  readonly onWindowDestroyed?: (reason: DestroyReason) => void
}): OverlaySlot => {
  let live: OverlayWindowHandle | null = null
  let dismissing = false
  let onEvicted: (() => void) | undefined
  /** Cancels the timer of the exit or of the automatic dismissal. The timer never outlives its window. */
  let cancelTimer: Cancel | undefined

  const startTimer = (callback: () => void, ms: number) => {
    cancelTimer?.()
    cancelTimer = options.scheduleTimeout(callback, ms)
  }

  const stopTimer = () => {
    cancelTimer?.()
    cancelTimer = undefined
    dismissing = false
  }

  const destroyLive = (reason: DestroyReason) => {
    stopTimer()
    onEvicted = undefined
    if (live === null) return
    const window = live
    live = null
    window.destroy()
    options.onWindowDestroyed?.(reason)
  }

  const animateThenDestroy = () => {
    if (live === null || dismissing) return
    dismissing = true
    options.onDismissStarting?.()
    live.send(IpcChannel.OverlayDismiss, {})
    startTimer(() => destroyLive("owner_dismiss"), options.exitDurationMs)
  }

  return {
    current: () => live,
    ownsSender: (senderId) => live !== null && live.pageId === senderId,
    isDismissing: () => dismissing,
    adopt: (window, onWindowEvicted) => {
      const tellEvicted = onEvicted
      onEvicted = undefined
      tellEvicted?.()
      destroyLive("evicted")
      live = window
      onEvicted = onWindowEvicted
    },
    dismiss: () => {
      onEvicted = undefined
      animateThenDestroy()
    },
    cancelDismiss: () => {
      if (!dismissing) return false
      stopTimer()
      return true
    },
    scheduleAutoDismiss: (window, ms) => {
      if (window === live && !dismissing) startTimer(animateThenDestroy, ms)
    },
    tearDown: () => destroyLive("teardown"),
  }
}
