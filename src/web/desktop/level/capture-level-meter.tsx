import { useWindowFocus } from "#design-system/hooks/use-window-focus.ts"
import { Waveform, type WaveformProps } from "#design-system/audio/waveform.tsx"
import { type CaptureLevelSource, useDesktopCaptureLevel, useTranscriptActivityLevel } from "./capture-levels.ts"

interface Props extends WaveformProps {
  readonly levelSource?: CaptureLevelSource | undefined
}

/**
 * A component of its own, so that a new level re-renders nothing else. An explicit `level` wins over the source. The bars
 * rest while the user is in another window, mostly the call's.
 */
export const CaptureLevelMeter = ({ levelSource, level, ...props }: Props) => {
  const hasFocus = useWindowFocus()
  const desktopLevel = useDesktopCaptureLevel()
  const activityLevel = useTranscriptActivityLevel(levelSource?.kind === "activity" ? levelSource.sessionId : null)
  return (
    <Waveform
      level={level ?? (levelSource?.kind === "desktop" ? desktopLevel : activityLevel)}
      frozen={!hasFocus}
      {...props}
    />
  )
}
