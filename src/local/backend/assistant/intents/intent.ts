import type { Reply, Turn } from "../turns/turn.ts"

/** A kind of request that the assistant understands. */
export interface Intent {
  /** Matched against the user's text. */
  readonly cue: RegExp
  /** Returns null to pass the turn on to the next intent. It must not have added a step to the turn then. */
  readonly answer: (turn: Turn) => Reply | null
}
