import { useMemo } from "react"
import { NO_CALL, type ThreadCall } from "./thread-call.ts"
import { useAddToCall } from "./use-add-to-call.ts"
import { usePracticeActions } from "./use-practice-actions.ts"

interface Options {
  readonly onPracticeStep: () => void
  readonly onAddWithoutLink: () => void
}

/** Used when on-call actions are off: the screen follows no call, but still reports the steps of a practice call. */
export const useCallWithoutActions = (threadId: string, { onAddWithoutLink, onPracticeStep }: Options): ThreadCall => {
  const practice = usePracticeActions(threadId, onPracticeStep)
  const addToCall = useAddToCall(threadId, { practice, meetingLink: null, onNoLink: onAddWithoutLink })
  const { record: recordPracticeAction } = practice
  return useMemo(() => ({ ...NO_CALL, addToCall, recordPracticeAction }), [addToCall, recordPracticeAction])
}
