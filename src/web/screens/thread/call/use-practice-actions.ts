import type { PracticeCallAction } from "#web/api/desktop/practice-call.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { usePracticeCall } from "#web/threads/practice/use-practice-call.ts"
import { useQueuedUntilReady } from "#web/threads/practice/use-queued-until-ready.ts"

/** The thread's practice call, if it has one. `onRecorded` runs after each report of a step, even a failed one. */
export const usePracticeActions = (threadId: string, onRecorded: () => void) => {
  const call = usePracticeCall(threadId)
  const { practice, recordAction, settled } = call
  const record = useQueuedUntilReady(threadId, settled, (action: PracticeCallAction) => {
    if (practice) logRejection(recordAction(action).then(onRecorded), "Practice call action")
  })
  return { ...call, record }
}

export type PracticeActions = ReturnType<typeof usePracticeActions>
