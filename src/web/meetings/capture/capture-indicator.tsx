import type { Ref } from "react"
import { useFocusRecovery } from "#design-system/hooks/use-focus-recovery.ts"
import { cn } from "#design-system/styles/cn.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { useDesktopRecording } from "#web/desktop/recording/use-desktop-recording.ts"
import type { CaptureVariant } from "./capture-chip.tsx"
import type { CaptureFacts } from "./capture-control-props.ts"
import { LegacyCaptureControl } from "./legacy-capture-control.tsx"
import { RedesignedCaptureControl } from "./redesigned-capture-control.tsx"

export interface CaptureIndicatorProps extends CaptureFacts {
  readonly onCallActionsEnabled: boolean
  readonly onAddOrvoToCall: () => void
  readonly onStop: () => void
  readonly variant?: CaptureVariant | undefined
  readonly className?: string | undefined
  readonly ref?: Ref<HTMLSpanElement> | undefined
}

/** Shows how Orvo attends a call, and lets the user pause, resume, add or remove it. */
export const CaptureIndicator = (props: CaptureIndicatorProps) => {
  const { className, onAddOrvoToCall, onCallActionsEnabled, onStop, ref, variant = "default", ...facts } = props
  const { isRecordedHere = isDesktopApp() } = facts
  const { pauseRecording, pauseResumeInFlight, resumeRecording } = useDesktopRecording()
  const commands = {
    pause: () => void pauseRecording(),
    resume: () => void resumeRecording(),
    stop: onStop,
    add: onAddOrvoToCall,
  }
  const Control = onCallActionsEnabled ? RedesignedCaptureControl : LegacyCaptureControl
  return (
    <span ref={ref} className={cn("inline-flex outline-hidden", className)} {...useFocusRecovery()}>
      <Control
        {...facts}
        isRecordedHere={isRecordedHere}
        variant={variant}
        pending={pauseResumeInFlight}
        commands={commands}
      />
    </span>
  )
}
