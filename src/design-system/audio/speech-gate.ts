const SPEAKING_ON_ABS_FLOOR = 0.01
const SPEAKING_OFF_ABS_FLOOR = 0.006
const SPEAKING_ON_RATIO = 2
const SPEAKING_OFF_RATIO = 1.3
/** Bridges the gaps between words. */
const SPEAKING_OFF_HOLD_MS = 250
const FLOOR_RISE_PER_MS = 0.003 / 1000
/** Keeps a meter that starts in the middle of a sentence from taking the speech for background noise. */
const FLOOR_SEED_CAP = SPEAKING_OFF_ABS_FLOOR

/** Detects speech by comparing audio levels with the background noise of the current call. */
export interface SpeechGate {
  readonly speaking: boolean
  readonly belowOffSince: number | null
  readonly noiseFloor: number | null
}

export const FRESH_SPEECH_GATE: SpeechGate = { speaking: false, belowOffSince: null, noiseFloor: null }

export const boundLevel = (level: number): number => (Number.isFinite(level) ? Math.min(1, Math.max(0, level)) : 0)

const LEVEL_GAIN = 4

/** For a quiet signal, such as the microphone's during dictation. */
export const amplifyLevel = (level: number): number => Math.min(1, level * LEVEL_GAIN)

/** Hysteresis: `on` is always above `off`, so a level that hovers around one threshold doesn't toggle the gate. */
export const speechThresholds = (noiseFloor: number) => ({
  on: Math.max(SPEAKING_ON_ABS_FLOOR, noiseFloor * SPEAKING_ON_RATIO),
  off: Math.max(SPEAKING_OFF_ABS_FLOOR, noiseFloor * SPEAKING_OFF_RATIO),
})

/** `dt` is the time since the previous step, in milliseconds. A stale level leaves the noise floor unchanged. */
export const advanceSpeechGate = (
  state: SpeechGate,
  level: number,
  time: number,
  dt: number,
  stale: boolean,
): SpeechGate => {
  const floor = state.noiseFloor ?? Math.min(level, FLOOR_SEED_CAP)
  const { off, on } = speechThresholds(floor)
  const noiseFloor = stale || dt <= 0 ? floor : Math.min(level, floor + FLOOR_RISE_PER_MS * dt)

  if (!state.speaking) return { speaking: level > on, belowOffSince: null, noiseFloor }
  if (level > off) return { speaking: true, belowOffSince: null, noiseFloor }
  const belowOffSince = state.belowOffSince ?? time
  return time - belowOffSince >= SPEAKING_OFF_HOLD_MS
    ? { speaking: false, belowOffSince: null, noiseFloor }
    : { speaking: true, belowOffSince, noiseFloor }
}
