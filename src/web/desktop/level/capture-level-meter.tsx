import { Waveform, type WaveformProps } from "#design-system/audio/waveform.tsx"
import { type CaptureLevelSource, useDesktopCaptureLevel, useTranscriptActivityLevel } from "./capture-levels.ts"

interface Props extends WaveformProps {
  readonly levelSource?: CaptureLevelSource | undefined
}

/** A component of its own, so that a new level re-renders nothing else. An explicit `level` wins over the source. */
export const CaptureLevelMeter = ({ levelSource, level, ...props }: Props) => {
  const desktopLevel = useDesktopCaptureLevel()
  const activityLevel = useTranscriptActivityLevel(levelSource?.kind === "activity" ? levelSource.sessionId : null)
  return <Waveform level={level ?? (levelSource?.kind === "desktop" ? desktopLevel : activityLevel)} {...props} />
}
