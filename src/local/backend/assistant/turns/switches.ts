import type { Reply } from "./turn.ts"

/**
 * Where a turn can be disturbed: before its first event, inside its first work step, halfway through its text, after
 * its text, and between its metadata and its last event.
 */
export type TurnPoint = "start" | "work" | "text" | "before-metadata" | "after-metadata"

export type Refusal = "rate_limited" | "unavailable" | "contention" | "context_too_large" | "rejected"

/** What a test wants of the next turn. */
export interface TurnPlan {
  /** The send is refused, and its message isn't stored. */
  readonly refuse?: Refusal
  /** In place of the assistant's own. */
  readonly reply?: Reply
  /** The turn waits there until `resume()`. */
  readonly stallAt?: TurnPoint
  /** The sender's stream ends there; the turn runs on. */
  readonly dropAt?: TurnPoint
  readonly failAt?: TurnPoint
  /** With `failAt`: trying again won't help. */
  readonly isFinal?: boolean
  /** The backend forgets the turn there, as after a restart: its streams just end, and nothing can be replayed. */
  readonly loseAt?: TurnPoint
}

export interface Pace {
  readonly thinkMs: number
  readonly stepMs: number
  readonly tokenMs: number
}

/** About forty words a second: faster than anybody reads, slow enough to watch and to stop. */
const READING_PACE: Pace = { thinkMs: 350, stepMs: 450, tokenMs: 24 }
export const INSTANT: Pace = { thinkMs: 0, stepMs: 0, tokenMs: 0 }

/** How tests steer the assistant. */
export const makeSwitches = () => {
  const plans: Array<TurnPlan> = []
  const stalled: Array<() => void> = []
  return {
    pace: READING_PACE,
    /** When false, a cancel is answered "unconfirmed" and the turn runs on. */
    confirmsCancel: true,
    /** Each plan is for one turn, in their order. */
    planNextTurn: (plan: TurnPlan): void => void plans.push(plan),
    takePlan: (): TurnPlan => plans.shift() ?? {},
    stall: (resume: () => void): void => void stalled.push(resume),
    isStalled: (): boolean => stalled.length > 0,
    resume: (): void => stalled.splice(0).forEach((resume) => resume()),
  }
}
