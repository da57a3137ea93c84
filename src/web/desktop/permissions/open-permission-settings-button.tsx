import type { PermissionKind } from "#contract/capture/permissions.ts"
import { Button } from "#design-system/controls/button.tsx"
import { useOsPermissions } from "./use-os-permissions.ts"

export const OpenPermissionSettingsButton = ({ permission }: { readonly permission: PermissionKind }) => {
  const { platform, openSettings } = useOsPermissions()
  return (
    <Button type="button" variant="outline" size="sm" onClick={() => openSettings(permission)}>
      {platform === "darwin" ? "Open System Settings" : "Open Settings"}
    </Button>
  )
}
