import { Effect } from "effect"
import { createContext } from "react"
import type { PracticeCallState } from "#contract/capture/recording-session.ts"
import { cachedAtom } from "#web/api/client/reactivity.ts"
import type { PracticeCallAction } from "#web/api/desktop/practice-call.ts"
import type { Query } from "#web/api/hooks/read.ts"

/** How thread views learn of a guided practice call and report the user's steps in it. No operation rejects. */
export interface PracticeCallPort {
  /** Holds null for a thread that is no practice call. */
  readonly markAtom: (threadId: string) => Query<PracticeCallState | null>
  readonly recordAction: (threadId: string, action: PracticeCallAction) => Promise<void>
  readonly end: (threadId: string, label: string) => Promise<void>
}

const noPracticeCallAtom = cachedAtom(Effect.succeed(null))

export const NO_PRACTICE_CALL_PORT: PracticeCallPort = {
  markAtom: () => noPracticeCallAtom,
  recordAction: () => Promise.resolve(),
  end: () => Promise.resolve(),
}

export const PracticeCallPortContext = createContext(NO_PRACTICE_CALL_PORT)
