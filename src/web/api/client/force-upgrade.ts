import type { ForceUpgradePayload } from "#contract/backend/force-upgrade.ts"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import { makeListenerSet } from "#web/base/listener-set.ts"
import { runtimeSetting } from "#web/base/runtime-configuration.ts"

export const FORCE_UPGRADE_DEFAULT_MESSAGE = `A new version of ${PRODUCT_NAME} is required to continue. Download the latest version to keep going.`

/** The link of the "Update required" screen when the backend sends none. */
export const DEFAULT_DOWNLOAD_URL = runtimeSetting("DEFAULT_DOWNLOAD_URL") || "https://orvo.example"

/** Made by `toForceUpgradeDetails`, from a refused request or from the push of the main process. */
export type ForceUpgradeDetails = ForceUpgradePayload

const listeners = makeListenerSet<ForceUpgradeDetails>()
let raised: ForceUpgradeDetails | null = null

/** Only the first call has an effect: a burst of refused requests is one event. */
export const raiseForceUpgrade = (details: ForceUpgradeDetails): void => {
  if (raised) return
  raised = details
  getAnalytics().trackEvent(DESKTOP_EVENTS.VersionRejected, {
    app_version: details.appVersion,
    minimum_version: details.minimumVersion,
  })
  listeners.emit(details)
}

export const isForceUpgradeRaised = (): boolean => raised !== null

export const getForceUpgradeDetails = (): ForceUpgradeDetails | null => raised

/** A listener that is added after the event isn't called: check `isForceUpgradeRaised` first. */
export const onForceUpgrade = listeners.add

/** For tests, which share a page. A real page stays locked until it is reloaded. */
export const resetForceUpgrade = (): void => {
  raised = null
}
