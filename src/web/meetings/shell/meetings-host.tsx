import { useAtom } from "@effect/atom-react"
import { memo, useLayoutEffect } from "react"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { dialogOnDemand, optionalOnDemand } from "#web/base/code-on-demand.tsx"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { useFeatureFlag } from "#web/base/flags/use-feature-flag.ts"
import type { MeetingActions } from "../actions/meeting-actions-context.tsx"
import { addOrvoModalOpenAtom } from "../bots/add-orvo-modal-state.ts"
import type { ChatChipActions } from "../link-chip/use-chat-chip-actions.ts"
import { useAutoJoinSync } from "../preferences/use-auto-join-sync.ts"
import { usePreferencesReread } from "../preferences/use-preferences-reread.ts"
import { useShellChipActions } from "./use-shell-chip-actions.ts"
import { type ShellMeetingsValue, useShellMeetings } from "./use-shell-meetings.ts"

const AddOrvoToCallDialog = dialogOnDemand(
  async () => (await import("../bots/add-orvo-to-call-dialog.tsx")).AddOrvoToCallDialog,
)

const InProgressMeetingControl = optionalOnDemand(
  async () => (await import("../capture/in-progress-meeting-control.tsx")).InProgressMeetingControl,
)

const AddToCall = ({ meetings }: { readonly meetings: ShellMeetingsValue }) => {
  const [isOpen, setOpen] = useAtom(addOrvoModalOpenAtom)
  const confirm = useWrite((answer: Parameters<ShellMeetingsValue["handleAddOrvoConfirm"]>) =>
    meetings.handleAddOrvoConfirm(...answer),
  )
  return (
    <AddOrvoToCallDialog
      open={isOpen}
      onOpenChange={setOpen}
      isJoining={meetings.isJoining || confirm.isPending}
      onConfirm={(...answer) => void confirm.run(answer)}
    />
  )
}

const toMeetingActions = (meetings: ShellMeetingsValue, offersCaptureControl: boolean): MeetingActions => ({
  onPrepMeeting: meetings.handlePrepMeeting,
  onOpenMeeting: meetings.handleImminentMeeting,
  resolveImminentCta: meetings.resolveImminentCta,
  onStartLiveMeeting: meetings.handleStartLiveMeeting,
  onOpenInProgressThread: meetings.handleOpenInProgressThread,
  onOpenMeetingThreadTarget: meetings.handleOpenMeetingThreadTarget,
  ...(offersCaptureControl && {
    renderCaptureIndicator: (row, { variant } = {}) => (
      <InProgressMeetingControl
        row={row}
        variant={variant}
        isLeaving={meetings.leavingSessionIds.has(row.liveSessionId)}
        onLeaveMeeting={meetings.onLeaveMeeting}
      />
    ),
  }),
})

export interface HostedMeetings {
  readonly meetings: ShellMeetingsValue
  readonly actions: MeetingActions
  readonly chipActions: ChatChipActions
}

const PreferencesSync = () => {
  useAutoJoinSync()
  usePreferencesReread()
  return null
}

/**
 * Builds the meeting actions and reports them after each render. It stands beside the screens, not around them, so its
 * late arrival doesn't remount them. Memoised, or the parent's update would render it again without end.
 */
export const MeetingsHost = memo(function MeetingsHost({
  onChange,
}: {
  readonly onChange: (hosted: HostedMeetings) => void
}) {
  const meetings = useShellMeetings()
  const chipActions = useShellChipActions(meetings)
  const hasOnCallActions = useFeatureFlag(FEATURE_FLAGS.ON_CALL_ACTIONS_ENABLED)
  useLayoutEffect(() =>
    onChange({ meetings, chipActions, actions: toMeetingActions(meetings, isDesktopApp() || hasOnCallActions) }),
  )
  return (
    <>
      <AddToCall meetings={meetings} />
      <PreferencesSync />
    </>
  )
})
