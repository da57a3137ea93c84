import type { Reply, Turn } from "../turns/turn.ts"

/** One thing that the assistant can be asked. */
export interface Intent {
  /** Tried on the user's text. */
  readonly cue: RegExp
  /** Null passes the turn on to the next intent, and must not have added a step. */
  readonly answer: (turn: Turn) => Reply | null
}
