import type { MeetingActions } from "../actions/meeting-actions-context.tsx"

type Click = (actions: MeetingActions) => void

/** The meeting actions while their code is still loading: the latest click is kept, to be replayed on the real ones. */
export const makeEarlyActions = (onClick: () => void) => {
  let latest: Click | null = null
  const defer = (click: Click): void => {
    latest = click
    onClick()
  }

  const actions: MeetingActions = {
    resolveImminentCta: () => ({ label: "Open" }),
    // Not `onOpenMeeting`, which may by then send a bot: the user has clicked "Open".
    onOpenMeeting: (meeting) => defer((real) => real.onOpenMeetingThreadTarget({ meeting, companionSessionId: null })),
    onPrepMeeting: (meeting) => defer((real) => real.onPrepMeeting(meeting)),
    onStartLiveMeeting: (meeting) => defer((real) => real.onStartLiveMeeting(meeting)),
    onOpenInProgressThread: (target) => defer((real) => real.onOpenInProgressThread(target)),
    onOpenMeetingThreadTarget: (target) => defer((real) => real.onOpenMeetingThreadTarget(target)),
  }

  const takeClick = (): Click | null => {
    const click = latest
    latest = null
    return click
  }
  return { actions, takeClick }
}
