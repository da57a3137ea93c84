const SPEAKING_ON_ABS_FLOOR = 0.01
const SPEAKING_OFF_ABS_FLOOR = 0.006
const SPEAKING_ON_RATIO = 2
const SPEAKING_OFF_RATIO = 1.3
/** Bridges the gaps between words. */
const SPEAKING_OFF_HOLD_MS = 250
const FLOOR_RISE_PER_MS = 0.003 / 1000
/** A meter that starts in the middle of a sentence must not take that for the room's noise. */
const FLOOR_SEED_CAP = SPEAKING_OFF_ABS_FLOOR

/** Whether somebody speaks, judged from audio levels against the noise of this very call. */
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

/** `on` always lies above `off`, so a level that hovers around one of them doesn't make the gate flutter. */
export const speechThresholds = (noiseFloor: number) => ({
  on: Math.max(SPEAKING_ON_ABS_FLOOR, noiseFloor * SPEAKING_ON_RATIO),
  off: Math.max(SPEAKING_OFF_ABS_FLOOR, noiseFloor * SPEAKING_OFF_RATIO),
})

/** `dt` is the milliseconds since the step before. A stale level says nothing about the room, so it leaves the floor. */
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
