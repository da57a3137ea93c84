import { useId } from "react"
import type { PermissionKind } from "#contract/capture/permissions.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import type { OnboardingPermissions } from "./use-onboarding-permissions.ts"

export const PERMISSION_ROWS: Readonly<
  Record<PermissionKind, { readonly label: string; readonly description: string; readonly icon: string }>
> = {
  microphone: { label: "Microphone", description: "Hear your side of the conversation", icon: "ph:microphone" },
  accessibility: {
    label: "Accessibility",
    description: "Detect meeting windows and join calls automatically",
    icon: "ph:person",
  },
  screen_recording: {
    label: "Screen and system audio",
    description: "Hear the other side of the call and capture what's shared",
    icon: "ph:speaker-high",
  },
}

/** macOS shows the app in its list for screen recording only once the other two are settled. */
export const PERMISSION_ROW_ORDER: ReadonlyArray<PermissionKind> = ["microphone", "accessibility", "screen_recording"]

interface Props {
  readonly kind: PermissionKind
  readonly permissions: OnboardingPermissions
}

const Control = ({
  hintId,
  isGated,
  kind,
  permissions,
}: Props & { readonly isGated: boolean; readonly hintId: string }) => {
  if (permissions.isConfirmed(kind)) return <Badge variant="success">Enabled</Badge>
  const opensSettings = permissions.isDenied(kind) || permissions.grantsOnlyViaSettings(kind)
  const { label } = PERMISSION_ROWS[kind]
  return (
    <Button
      variant="outline"
      disabled={isGated}
      aria-label={opensSettings ? `Open Settings for ${label}` : `Enable ${label}`}
      aria-describedby={isGated ? hintId : undefined}
      onClick={() => permissions.actOn(kind)}
    >
      {opensSettings ? "Open Settings" : "Enable"}
    </Button>
  )
}

export const PermissionRow = ({ kind, permissions }: Props) => {
  const hintId = useId()
  const { description, icon, label } = PERMISSION_ROWS[kind]
  const isMissing = !permissions.isConfirmed(kind)
  const isGated = kind === "screen_recording" && !permissions.screenGateOpen
  return (
    <li className="flex items-center gap-4 p-4">
      <span className="grid size-8 shrink-0 place-items-center rounded bg-icon-plate">
        <Icon icon={icon} className="text-muted-foreground" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="type-button">{label}</p>
        <p className="mt-1 type-helper text-pretty text-muted-foreground">{description}</p>
        {isGated && isMissing && (
          <p id={hintId} className="mt-1 type-micro text-muted-foreground">
            Grant microphone and accessibility first.
          </p>
        )}
        {isMissing && permissions.isUndetermined(kind) && (
          <p className="mt-1 type-micro text-muted-foreground">
            We couldn't determine this setting. Open Settings to check it.
          </p>
        )}
        {kind === "screen_recording" && !isGated && isMissing && (
          <Badge variant="secondary" className="mt-2 text-left whitespace-normal">
            <Icon icon="ph:arrow-clockwise" width={14} />
            Requires a quick restart to continue onboarding.
          </Badge>
        )}
      </div>
      <Control kind={kind} permissions={permissions} isGated={isGated} hintId={hintId} />
    </li>
  )
}
