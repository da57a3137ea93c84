import { randomUUID } from "node:crypto"
import type { PracticeCallState } from "#contract/capture/recording-session.ts"
import { PracticeCallAction } from "#web/api/desktop/practice-call.ts"

export interface PracticeCall {
  readonly sessionId: string
  readonly done: Set<PracticeCallAction>
  ended: boolean
}

/** The call waits for the first action (in declaration order) that the user hasn't done, and finally for its end. */
export const practiceStateOf = ({ done, ended, sessionId }: PracticeCall): PracticeCallState => ({
  sessionId,
  ended,
  orvoBroughtOn: done.has("brought_on"),
  waitingFor: ended ? null : (PracticeCallAction.literals.find((action) => !done.has(action)) ?? "ended"),
})

/** Stores the guided practice calls of the onboarding, each in its own thread. */
export const makePracticeCallStore = () => {
  const byThreadId = new Map<string, PracticeCall>()
  return {
    byThreadId,
    start: (threadId: string): PracticeCall => {
      const call: PracticeCall = { sessionId: randomUUID(), done: new Set(), ended: false }
      byThreadId.set(threadId, call)
      return call
    },
  }
}
