import { useCallback } from "react"
import { logRejection } from "#web/base/log-rejection.ts"
import type { PracticeCall } from "./use-practice-call.ts"
import { useQueuedUntilReady } from "./use-queued-until-ready.ts"

export const END_PRACTICE_CALL_PROMPT = "End practice call"

type SelectChip<Extra extends ReadonlyArray<unknown>> = (label: string, ...extra: Extra) => void

/** Wraps a chip handler: in a practice call, the chip that ends it does so instead of being sent to the assistant. */
export const usePracticeEndRouting = <Extra extends ReadonlyArray<unknown>>(
  threadId: string | null,
  { end, practice, settled }: Pick<PracticeCall, "end" | "practice" | "settled">,
  select: SelectChip<Extra>,
  onEnded: () => void,
): SelectChip<Extra> => {
  const selectEnd = useQueuedUntilReady(threadId, settled, (label: string, extra: Extra) => {
    if (practice) logRejection(end(label).then(onEnded), END_PRACTICE_CALL_PROMPT)
    else select(label, ...extra)
  })
  return useCallback(
    (label, ...extra) => (label === END_PRACTICE_CALL_PROMPT ? selectEnd(label, extra) : select(label, ...extra)),
    [select, selectEnd],
  )
}
