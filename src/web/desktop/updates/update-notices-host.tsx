/*
 * Turns the shared update state into at most one floating notice. The view's kind picks the
 * notice, and the actions from the same hook become its buttons. While force upgrade details exist
 * nothing is drawn here, since UpdateRequiredScreen shows that state in its own way.
 */
import {
  UpdateAvailableNotice,
  UpdateFailedNotice,
  UpdatePermissionBlockedNotice,
  UpdateProgressNotice,
  UpdateReadyNotice,
  UpToDateNotice,
} from "./update-notices.tsx"
import { useForceUpgradeDetails } from "./use-force-upgrade-details.ts"
import { useUpdateState } from "./use-update-state.ts"

export const UpdateNoticesHost = () => {
  const { view, ...update } = useUpdateState()
  // Both hooks run before this return, so their order stays the same between renders and the
  // updater connection is held even while notices are hidden.
  if (useForceUpgradeDetails()) return null
  switch (view.kind) {
    case "progress":
      return <UpdateProgressNotice phase={view.phase} onDismiss={update.dismissProgress} />
    case "available":
      return (
        <UpdateAvailableNotice
          version={view.version}
          installing={update.managedInstalling}
          blocked={update.managedInstallBlocked}
          onInstall={() => update.managedInstall("notice")}
          onDismiss={update.dismissAvailable}
        />
      )
    case "ready":
      return (
        <UpdateReadyNotice
          version={view.version}
          mode={update.mode}
          installing={update.installing}
          blocked={update.installBlocked}
          onInstall={update.install}
          onDismiss={update.dismiss}
        />
      )
    case "failed":
      return <UpdateFailedNotice retrying={update.retrying} onRetry={update.retry} onDismiss={update.dismissFailed} />
    case "permissionBlocked":
      return <UpdatePermissionBlockedNotice onDismiss={update.dismissPermissionBlocked} />
    case "upToDate":
      return <UpToDateNotice />
    // A failed check stays silent here; updateRequiredStatus turns the same kind into a text on
    // the forced upgrade screen.
    case "checkFailed":
    case "none":
      return null
  }
}
