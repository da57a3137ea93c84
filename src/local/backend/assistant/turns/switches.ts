import type { Reply } from "./turn.ts"

/**
 * The points at which a test can intervene in a turn: before its first event, during its first work step, halfway
 * through its text, after its text, and between its metadata and its last event.
 */
export type TurnPoint = "start" | "work" | "text" | "before-metadata" | "after-metadata"

export type Refusal = "rate_limited" | "unavailable" | "contention" | "context_too_large" | "rejected"

/** How a test changes the course of the next turn. */
export interface TurnPlan {
  /** Refuses the request, and doesn't store its message. */
  readonly refuse?: Refusal
  /** Replaces the assistant's own reply. */
  readonly reply?: Reply
  /** Pauses the turn at this point until `resume()` is called. */
  readonly stallAt?: TurnPoint
  /** Ends the sender's stream at this point. The turn continues. */
  readonly dropAt?: TurnPoint
  readonly failAt?: TurnPoint
  /** With `failAt`: marks the failure as not retryable. */
  readonly isFinal?: boolean
  /** Forgets the turn at this point, like a restart would: its streams just end, and can't be replayed. */
  readonly loseAt?: TurnPoint
}

export interface Pace {
  readonly thinkMs: number
  readonly stepMs: number
  readonly tokenMs: number
}

/** About forty words a second: faster than users read, but slow enough to see the reply stream and to stop it. */
const READING_PACE: Pace = { thinkMs: 350, stepMs: 450, tokenMs: 24 }
export const INSTANT: Pace = { thinkMs: 0, stepMs: 0, tokenMs: 0 }

/** Lets tests control the assistant. */
export const makeSwitches = () => {
  const plans: Array<TurnPlan> = []
  const stalled: Array<() => void> = []
  return {
    pace: READING_PACE,
    /** If false, a cancel request is answered with "unconfirmed", and the turn continues. */
    confirmsCancel: true,
    /** Queues a plan. Each turn takes the next one. */
    planNextTurn: (plan: TurnPlan): void => void plans.push(plan),
    takePlan: (): TurnPlan => plans.shift() ?? {},
    stall: (resume: () => void): void => void stalled.push(resume),
    isStalled: (): boolean => stalled.length > 0,
    resume: (): void => stalled.splice(0).forEach((resume) => resume()),
  }
}
