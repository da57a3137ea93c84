import { useState } from "react"
import { useClock } from "#web/api/hooks/use-clock.ts"
import { useCaptureState } from "#web/desktop/recording/use-capture-state.ts"
import { useDesktopSettings } from "#web/desktop/settings/use-desktop-settings.ts"
import { meetingStateOf, type Stage } from "#web/meetings/live/meeting-state.ts"
import { usePerMeetingOverrides } from "#web/meetings/preferences/use-per-meeting-overrides.ts"
import { usePracticeCall } from "#web/threads/practice/use-practice-call.ts"
import { useCallCompanion } from "../session/use-call-companion.ts"
import { parseTimestampMs } from "../session/thread-call-session.ts"
import { effectiveRecordingMode, isRecordingOf, meetingFacts, shownTimes, stageStartOf } from "./call-stage-rules.ts"
import { useCallMeeting } from "./use-call-meeting.ts"

/** Keeps the thread's last settled stage while an input loads again, so that its screen doesn't flicker. */
const useLastSettledStage = (threadId: string | null, settled: boolean, stage: Stage | null): Stage | null => {
  const [last, setLast] = useState({ threadId, stage: null as Stage | null })
  const shown = settled ? stage : last.threadId === threadId ? last.stage : null
  if (last.threadId !== threadId || last.stage !== shown) setLast({ threadId, stage: shown })
  return shown
}

/** Whether a thread's meeting is still to come, running or over. The stage is null for a thread without one. */
export const useCallStage = (threadId: string | null) => {
  const call = useCallCompanion(threadId, { withParticipants: false })
  const { isLoading: isMeetingLoading, meeting, thread } = useCallMeeting(threadId, call)
  const { ended: hasPracticeEnded, practice, settled: isPracticeSettled } = usePracticeCall(threadId)
  const overrides = usePerMeetingOverrides(threadId !== null)
  const desktop = useDesktopSettings(threadId !== null)
  const { recording } = useCaptureState()
  const now = useClock(meeting !== null)

  const isModeKnown = !overrides.isLoading && !desktop.isLoading
  // Only the calendar can say whether the meeting goes on without its bot.
  const hasEvidence = meeting !== null || (!call.isLoading && (call.callState !== "removed" || !isMeetingLoading))
  const settled = isModeKnown && isPracticeSettled && (practice || hasEvidence)

  const mode = effectiveRecordingMode(meeting, overrides.getMeetingOverride, desktop.settings?.recordingMode ?? null)
  const { callState } = call
  const state = meetingStateOf({
    meeting,
    mode,
    call: callState && {
      state: callState,
      startedAt: parseTimestampMs(call.startedAt),
      endedAt: parseTimestampMs(call.endedAt),
    },
    now: now.getTime(),
  })
  const practiceStage = hasPracticeEnded ? "ended" : "live"
  const stage = useLastSettledStage(threadId, settled, practice ? practiceStage : state.stage)
  // While the call loads, the stage may go by the schedule alone.
  const confirmedStage = useLastSettledStage(threadId, !call.isLoading, stage)
  // The link of an earlier call may no longer be that of its meeting.
  const shownCall = state.stage === "upcoming" ? { ...call, meetingLink: null } : call

  return {
    ...meetingFacts(shownCall, meeting, thread?.title ?? null),
    stage,
    confirmedStage,
    settled,
    ...shownTimes(meeting),
    stageBeganAt: stageStartOf(stage, thread?.createdAt ?? null, call.endedAt, meeting?.endTime ?? null),
    mode,
    // This computer may be recording it before the backend has a session, or without one.
    isNotRecorded: !practice && state.isNotRecorded && !isRecordingOf(recording.meeting, meeting),
    practice,
  }
}

export type CallStage = ReturnType<typeof useCallStage>
