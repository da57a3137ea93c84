export interface AudioLevelHealth {
  readonly notifySample: () => void
  readonly notifyRecordingChanged: (active: boolean) => void
}

/** Reports once per recording that audio levels arrive, or at its end that none did. */
export const makeAudioLevelHealth = (report: {
  readonly onStreamAlive: () => void
  readonly onSilentRecording: () => void
}): AudioLevelHealth => {
  let recordingActive = false
  let sampleSeen = false
  return {
    notifySample: () => {
      if (!recordingActive || sampleSeen) return
      sampleSeen = true
      report.onStreamAlive()
    },
    notifyRecordingChanged: (active) => {
      if (active === recordingActive) return
      recordingActive = active
      if (active) sampleSeen = false
      else if (!sampleSeen) report.onSilentRecording()
    },
  }
}
