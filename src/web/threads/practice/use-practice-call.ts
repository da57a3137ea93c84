import { use, useMemo } from "react"
import type { PracticeCallAction, PracticeCallWaitingFor } from "#web/api/desktop/practice-call.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { PracticeCallPortContext } from "./practice-call-port.ts"

export interface PracticeCall {
  readonly practice: boolean
  readonly ended: boolean
  readonly orvoBroughtOn: boolean
  readonly waitingFor: PracticeCallWaitingFor | null
  /** Until then `practice` is false only because nothing is known yet. */
  readonly settled: boolean
  /** Both do nothing unless the thread is a practice call, and never reject. */
  readonly recordAction: (action: PracticeCallAction) => Promise<void>
  readonly end: (label: string) => Promise<void>
}

/** A thread whose state couldn't be read counts as no practice call. */
export const usePracticeCall = (threadId: string | null): PracticeCall => {
  const port = use(PracticeCallPortContext)
  const { data: state, isLoading } = useQuery(threadId === null ? null : port.markAtom(threadId))
  return useMemo(() => {
    const practice = threadId !== null && Boolean(state)
    return {
      practice,
      ended: state?.ended ?? false,
      orvoBroughtOn: state?.orvoBroughtOn ?? false,
      waitingFor: state?.waitingFor ?? null,
      settled: !isLoading,
      recordAction: (action) => (practice ? port.recordAction(threadId, action) : Promise.resolve()),
      end: (label) => (practice ? port.end(threadId, label) : Promise.resolve()),
    }
  }, [port, threadId, state, isLoading])
}

export interface PracticeEventProps {
  readonly practice?: true
}

const PRACTICE_PROPS: PracticeEventProps = { practice: true }
const NO_PROPS: PracticeEventProps = {}

/** To spread into analytics properties. Null until it is known whether the thread is a practice call. */
export const useSettledPracticeEventProps = (threadId: string | null): PracticeEventProps | null => {
  const { practice, settled } = usePracticeCall(threadId)
  if (!settled) return null
  return practice ? PRACTICE_PROPS : NO_PROPS
}

export const usePracticeEventProps = (threadId: string | null): PracticeEventProps =>
  useSettledPracticeEventProps(threadId) ?? NO_PROPS
