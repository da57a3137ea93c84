import type { TrackDesktopEventPayload } from "#contract/shell/desktop-event.ts"
import type { UpdateMode } from "#contract/shell/update.ts"
import type { NoticeTrigger } from "./update-toast-notifier.ts"

export interface UpdaterSession {
  readonly isForcedUpgradeActive: () => boolean
  /** Lasts for the rest of the process: only a restart into a newer version ends a forced upgrade. */
  readonly armForceUpgradeSuppression: () => void
  readonly recordNoticeShown: (notice: {
    readonly offeredVersion: string
    readonly trigger: NoticeTrigger
    readonly canDeliverNow: boolean
  }) => void
  readonly onAvailabilityPull: (pull: {
    readonly mode: UpdateMode
    readonly activeNoticeVersion: string | null
  }) => void
}

/**
 * The updater's analytics events. They are sent through the main window; without one, an event is kept until a page
 * asks for the available update.
 */
export const makeUpdaterSession = (deps: {
  readonly appVersion: string
  readonly trackEvent: (event: TrackDesktopEventPayload) => void
}): UpdaterSession => {
  const { appVersion, trackEvent } = deps
  const heldNotices = new Map<string, NoticeTrigger>()
  let isForcedUpgradeActive = false
  let isManagedModeReported = false

  const trackNotice = (offeredVersion: string, trigger: NoticeTrigger) =>
    trackEvent({
      name: "desktop.auto.update.notice_shown",
      properties: { app_version: appVersion, offered_version: offeredVersion, trigger },
    })

  return {
    isForcedUpgradeActive: () => isForcedUpgradeActive,
    armForceUpgradeSuppression: () => void (isForcedUpgradeActive = true),
    recordNoticeShown: ({ canDeliverNow, offeredVersion, trigger }) => {
      if (canDeliverNow) trackNotice(offeredVersion, trigger)
      else heldNotices.set(offeredVersion, trigger)
    },
    onAvailabilityPull: ({ activeNoticeVersion, mode }) => {
      if (mode === "managed-install" && !isManagedModeReported) {
        isManagedModeReported = true
        trackEvent({ name: "desktop.auto.update.managed_mode_detected", properties: { app_version: appVersion } })
      }
      if (activeNoticeVersion === null) return
      const trigger = heldNotices.get(activeNoticeVersion)
      heldNotices.delete(activeNoticeVersion)
      if (trigger) trackNotice(activeNoticeVersion, trigger)
    },
  }
}
