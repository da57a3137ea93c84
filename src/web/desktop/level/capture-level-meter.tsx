import { useWindowFocus } from "#design-system/hooks/use-window-focus.ts"
import { Waveform, type WaveformProps } from "#design-system/audio/waveform.tsx"
import { type CaptureLevelSource, useDesktopCaptureLevel, useTranscriptActivityLevel } from "./capture-levels.ts"

interface Props extends WaveformProps {
  readonly levelSource?: CaptureLevelSource | undefined
}

/** While the user is in another window, mostly the call's, the bars only step: that shows a sound, and costs little power. */
const UNFOCUSED_FRAME_MS = 500

/** A component of its own, so that a new level re-renders nothing else. An explicit `level` wins over the source. */
export const CaptureLevelMeter = ({ levelSource, level, ...props }: Props) => {
  const hasFocus = useWindowFocus()
  const desktopLevel = useDesktopCaptureLevel()
  const activityLevel = useTranscriptActivityLevel(levelSource?.kind === "activity" ? levelSource.sessionId : null)
  return (
    <Waveform
      level={level ?? (levelSource?.kind === "desktop" ? desktopLevel : activityLevel)}
      frameMs={hasFocus ? undefined : UNFOCUSED_FRAME_MS}
      {...props}
    />
  )
}
