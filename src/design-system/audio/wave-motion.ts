import { advanceSpeechGate, FRESH_SPEECH_GATE } from "./speech-gate.ts"

export const PEAK_HEIGHT = 12
export const REST_HEIGHT = 3
export const BAR_INDEXES = [0, 1, 2, 3] as const

const ATTACK_TAU_MS = 120
const RELEASE_TAU_MS = 450
const WAVE_PERIOD_MS = 700
const REDUCED_MOTION_PERIOD_MS = 2 * WAVE_PERIOD_MS
const REDUCED_MOTION_PEAK_AMPLITUDE = 0.5
const PHASE_STEP_RADIANS = Math.PI / 2
/** For 20 frames a second, which look smooth on bars this small. Each costs power, and a call can last for hours. */
const FRAME_MS = 50
/** Real sound never repeats a level for this long, so the audio source must have stopped. */
const LEVEL_STALE_MS = 2000
/** The release approaches 0 without reaching it. Below this value it moves a bar by less than a tenth of a pixel. */
const SETTLED_SWING = 0.01

export interface WaveInput {
  /** From 0 to 1. */
  readonly level: number
  readonly levelChangedAt: number
  readonly frozen: boolean
  readonly reducedMotion: boolean
}

export interface WaveMotion {
  readonly update: (input: WaveInput) => void
  readonly stop: () => void
}

/**
 * Animates the bars while somebody speaks. Frames are drawn only while the bars move, because a call can run for hours
 * with little speech. At rest each new level updates the speech gate, and the animation restarts when the gate opens.
 * `draw` gets the position of each bar between its rest (0) and its peak (1).
 */
export const startWaveMotion = (first: WaveInput, draw: (lifts: ReadonlyArray<number>) => void): WaveMotion => {
  let input = first
  let gate = FRESH_SPEECH_GATE
  let swing = 0
  let previousStep: number | null = null
  let nextFrame: ReturnType<typeof setTimeout> | null = null

  const drawWave = (time: number) => {
    const angle = (2 * Math.PI * time) / (input.reducedMotion ? REDUCED_MOTION_PERIOD_MS : WAVE_PERIOD_MS)
    draw(BAR_INDEXES.map((bar) => swing * (0.5 + 0.5 * Math.sin(angle + bar * PHASE_STEP_RADIANS))))
  }

  const step = (time: number) => {
    const dt = time - (previousStep ?? time)
    previousStep = time
    if (input.frozen) {
      swing = 0
      gate = { ...gate, speaking: false, belowOffSince: null }
      return
    }
    const stale = time - input.levelChangedAt > LEVEL_STALE_MS
    gate = advanceSpeechGate(gate, stale ? 0 : input.level, time, dt, stale)
    const peak = input.reducedMotion ? REDUCED_MOTION_PEAK_AMPLITUDE : 1
    const target = gate.speaking ? peak : 0
    const tau = target >= swing ? ATTACK_TAU_MS : RELEASE_TAU_MS
    if (dt > 0) swing = target + (swing - target) * Math.exp(-dt / tau)
    if (!gate.speaking && swing < SETTLED_SWING) swing = 0
  }

  const scheduleFrameIfMoving = () => {
    nextFrame = gate.speaking || swing > 0 ? setTimeout(drawFrame, FRAME_MS) : null
  }

  const drawFrame = () => {
    const time = performance.now()
    step(time)
    drawWave(time)
    scheduleFrameIfMoving()
  }

  /** Ignores the time since the last step: the bars were at rest, or the page was hidden. */
  const resume = () => {
    previousStep = null
    step(performance.now())
    scheduleFrameIfMoving()
  }

  /**
   * At rest, adapts the noise floor to the level that was current until now, or until it went stale, as frames would
   * have.
   */
  const catchUp = () => {
    const until = Math.min(performance.now(), input.levelChangedAt + LEVEL_STALE_MS)
    if (previousStep !== null && until > previousStep) step(until)
  }

  const rest = () => {
    if (nextFrame !== null) clearTimeout(nextFrame)
    nextFrame = null
  }

  const followVisibility = () => {
    rest()
    if (!document.hidden) resume()
  }

  document.addEventListener("visibilitychange", followVisibility)
  followVisibility()

  return {
    update: (next) => {
      const isResting = nextFrame === null && !document.hidden
      if (isResting) catchUp()
      input = next
      if (isResting) resume()
      else if (input.frozen && nextFrame !== null) {
        rest()
        drawFrame()
      }
    },
    stop: () => {
      document.removeEventListener("visibilitychange", followVisibility)
      rest()
    },
  }
}
