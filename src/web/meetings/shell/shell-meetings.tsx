import { useAtom } from "@effect/atom-react"
import { type ComponentType, createContext, type ReactNode, use } from "react"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { codeOnDemand, dialogOnDemand } from "#web/base/code-on-demand.tsx"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { useFeatureFlag } from "#web/base/flags/use-feature-flag.ts"
import { type MeetingActions, MeetingActionsProvider } from "../actions/meeting-actions-context.tsx"
import { addOrvoModalOpenAtom } from "../bots/use-join-meeting.ts"
import { useShellMeetings } from "./use-shell-meetings.ts"

type Meetings = ReturnType<typeof useShellMeetings>

const AddOrvoToCallDialog = dialogOnDemand(
  async () => (await import("../bots/add-orvo-to-call-dialog.tsx")).AddOrvoToCallDialog,
)

/** The screen is usable without it, so code that can't be fetched must not replace the screen by the error page. */
const optionalOnDemand = <Props extends object>(load: () => Promise<ComponentType<Props>>) => {
  const { useCode } = codeOnDemand(async () => ({ Component: await load() }))
  return function OptionalOnDemand(props: Props) {
    const code = useCode(true, (error) => console.error("Loading meeting code failed", error))
    return code && <code.Component {...props} />
  }
}

const InProgressMeetingControl = optionalOnDemand(
  async () => (await import("../capture/in-progress-meeting-control.tsx")).InProgressMeetingControl,
)
/** It brings both calendars' OAuth flows with it. */
const AutoJoinSync = optionalOnDemand(async () => (await import("./auto-join-sync-host.ts")).AutoJoinSyncHost)

const AddToCall = ({ meetings }: { readonly meetings: Meetings }) => {
  const [isOpen, setOpen] = useAtom(addOrvoModalOpenAtom)
  const confirm = useWrite((answer: Parameters<Meetings["handleAddOrvoConfirm"]>) =>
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

const toMeetingActions = (meetings: Meetings, offersCaptureControl: boolean): MeetingActions => ({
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

const ShellMeetingsContext = createContext<Meetings | null>(null)

/** All that `ShellMeetings` has built, for the shell's own relays. Screens take `useMeetingActions`. */
export const useShellMeetingsContext = (): Meetings => {
  const meetings = use(ShellMeetingsContext)
  if (!meetings) throw new Error("useShellMeetingsContext must be used within ShellMeetings")
  return meetings
}

/** Everything about meetings that lives as long as the signed-in shell. Mounted once, around its screens and relays. */
export const ShellMeetings = ({ children }: { readonly children: ReactNode }) => {
  const meetings = useShellMeetings()
  const hasOnCallActions = useFeatureFlag(FEATURE_FLAGS.ON_CALL_ACTIONS_ENABLED)
  return (
    <ShellMeetingsContext value={meetings}>
      <MeetingActionsProvider actions={toMeetingActions(meetings, isDesktopApp() || hasOnCallActions)}>
        {children}
      </MeetingActionsProvider>
      <AddToCall meetings={meetings} />
      <AutoJoinSync />
    </ShellMeetingsContext>
  )
}
