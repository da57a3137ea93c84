import { WORKFLOW_STAGES } from "./workflow-stages.ts"

export const LAST_STAGE = WORKFLOW_STAGES.length - 1

export interface DemoPlayback {
  readonly active: number
  readonly paused: boolean
  /** Grows whenever a stage begins, also the same one again: the stages' own animations then start afresh. */
  readonly activation: number
}

export const DEMO_START: DemoPlayback = { active: 0, paused: false, activation: 0 }

export const jumpTo = ({ activation }: DemoPlayback, active: number): DemoPlayback => ({
  active,
  paused: false,
  activation: activation + 1,
})

/** The demonstration plays once, and then rests on its last stage. */
export const endStage = (playback: DemoPlayback): DemoPlayback =>
  playback.active === LAST_STAGE ? { ...playback, paused: true } : jumpTo(playback, playback.active + 1)

export const togglePause = (playback: DemoPlayback): DemoPlayback =>
  playback.paused && playback.active === LAST_STAGE ? jumpTo(playback, 0) : { ...playback, paused: !playback.paused }
