import { useEffect, useEffectEvent, useRef } from "react"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import type { AgendaState } from "#web/library/agenda/use-meeting-agenda.ts"
import { useSettledPracticeEventProps } from "#web/threads/practice/use-practice-call.ts"
import type { ThreadCall } from "../call/thread-call.ts"

interface Options extends Pick<ThreadCall, "recordPracticeAction"> {
  readonly threadId: string
  /** Null where the rail shows no agenda. */
  readonly agendaState: AgendaState | null
  readonly isLive: boolean
  /** The rail shows the agenda. */
  readonly isShown: boolean
  readonly openAgenda: () => void
}

/** Opens the rail on the agenda when its call begins, and when the assistant has just made it. */
export const useAgendaOpening = ({ agendaState, isLive, isShown, threadId, ...actions }: Options): void => {
  const practiceProps = useSettledPracticeEventProps(threadId)
  const openAgenda = useEffectEvent(actions.openAgenda)
  const hasAgenda = Boolean(agendaState?.agenda)
  const hasNone = agendaState !== null && !hasAgenda && !agendaState.isLoading && !agendaState.hasError

  const isLiveWithAgenda = isLive && hasAgenda && practiceProps !== null
  const trackOpened = useEffectEvent(() =>
    getAnalytics().trackEvent("meeting_companion.opened", { callState: "live", ...practiceProps }),
  )
  useEffect(() => {
    if (!isLiveWithAgenda) return
    openAgenda()
    trackOpened()
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- the next thread's call may be live as well
  }, [threadId, isLiveWithAgenda])

  const threadWithoutAgenda = useRef<string>(null)
  const answerNewAgenda = useEffectEvent(() => {
    if (!isShown) openAgenda()
  })
  useEffect(() => {
    if (hasAgenda && threadWithoutAgenda.current === threadId) answerNewAgenda()
    threadWithoutAgenda.current = hasNone ? threadId : null
  }, [threadId, hasAgenda, hasNone])

  const isPractice = practiceProps?.practice ?? false
  const recordPracticeAction = useEffectEvent(actions.recordPracticeAction)
  const recordedThreadId = useRef<string>(null)
  useEffect(() => {
    if (!isShown || !isPractice || recordedThreadId.current === threadId) return
    recordedThreadId.current = threadId
    recordPracticeAction("panel_opened")
  }, [threadId, isShown, isPractice])
}
