/*
 * Shows the user's own agenda from the state that a hook supplies: a loading line, an empty or
 * failed state, or the section with its topics. It turns the state's errors and the call beside
 * the agenda into one status line, and decides whether marks can be changed. On the side, it
 * records that an agenda was viewed.
 */
import { useEffect, useRef } from "react"
import { EmptyState } from "#design-system/status/empty-state.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import type { MeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { useSettledPracticeEventProps } from "#web/threads/practice/use-practice-call.ts"
import { AgendaSection } from "./agenda-section.tsx"
import { agendaStatusLine } from "./agenda-status.ts"
import type { AgendaState } from "./use-meeting-agenda.ts"

/** Renders nothing until it is known whether the thread belongs to a practice call. */
const useViewedEvent = (agenda: MeetingAgenda | null): void => {
  const practiceProps = useSettledPracticeEventProps(agenda?.threadId ?? null)
  // Polls bring new agenda objects, which run the effect again. The remembered ids keep that to
  // one event per agenda while the component is mounted, with the phase it had at that time.
  const tracked = useRef(new Set<string>())
  useEffect(() => {
    if (!agenda || !practiceProps || tracked.current.has(agenda.id)) return
    tracked.current.add(agenda.id)
    getAnalytics().trackEvent("meeting_agenda.viewed", { phase: agenda.phase, ...practiceProps })
  }, [agenda, practiceProps])
}

export const AgendaEmptyState = ({ hasError, refresh }: Pick<AgendaState, "hasError" | "refresh">) =>
  hasError ? (
    <FailureNotice onRetry={refresh}>The agenda could not be loaded.</FailureNotice>
  ) : (
    <EmptyState
      icon="ph:list-bullets"
      title="No agenda was prepared for this meeting."
      description="Prepare an agenda in the meeting's chat before joining your next call."
    />
  )

export interface LiveAgendaProps {
  readonly state: AgendaState
  /** The call that is shown beside the agenda. */
  readonly sourceSessionId?: string | null | undefined
  readonly mode?: "owner" | "thread" | undefined
}

/** The user's own agenda. Its marks can be changed from the start of the call on. */
export const LiveAgenda = ({ state, sourceSessionId, mode = "thread" }: LiveAgendaProps) => {
  const { agenda, coverageError, hasError, isLoading, refresh, setCovered } = state
  // Called before the early returns, as hooks must run on every render. Null in owner mode means
  // that no view is recorded.
  useViewedEvent(mode === "thread" ? agenda : null)
  if (isLoading) return <output className="block type-helper text-muted-foreground">Loading agenda…</output>
  // Reached only after loading, so the empty state doesn't flash up first. With an agenda at hand,
  // an error goes to the status line instead and the topics stay.
  if (!agenda) return <AgendaEmptyState hasError={hasError} refresh={refresh} />

  // Both ids must be known to differ: "call" beside "later call" is another recording, but a
  // missing id on either side is not.
  const differentRecording =
    Boolean(sourceSessionId && agenda.sourceSessionId) && sourceSessionId !== agenda.sourceSessionId
  return (
    <AgendaSection
      name="Personal meeting agenda"
      status={agendaStatusLine(agenda.health, { hasError, coverageError, differentRecording })}
      topics={agenda.topics}
      focusTopicId={differentRecording ? null : agenda.focusTopicId}
      onToggle={agenda.phase === "prep" ? undefined : setCovered}
    />
  )
}
