import { useSyncExternalStore } from "react"
import { type ForceUpgradeDetails, getForceUpgradeDetails, onForceUpgrade } from "#web/api/client/force-upgrade.ts"

/** Null until the backend has refused this version. */
export const useForceUpgradeDetails = (): ForceUpgradeDetails | null =>
  useSyncExternalStore(onForceUpgrade, getForceUpgradeDetails)
