import { createContext, type ReactNode, use } from "react"
import type { CaptureVariant } from "../capture/capture-chip.tsx"
import type { InProgressRowView } from "../live/in-progress-rows.ts"
import type { ImminentCta } from "./imminent-meeting.ts"
import type { MeetingInfo } from "./meeting-info.ts"
import type { InProgressTarget, ThreadTarget } from "./use-meeting-actions-controller.tsx"

export const MEETING_ACTIONS_MISSING_TEXT =
  "useMeetingActions must be used within MeetingActionsProvider — the shell provides it above the route outlet"

/** What every screen that shows a meeting can do with it. */
export interface MeetingActions {
  readonly onPrepMeeting: (meeting: MeetingInfo) => void
  /** The main action of a joinable meeting, which `resolveImminentCta` names. */
  readonly onOpenMeeting: (meeting: MeetingInfo) => void
  readonly resolveImminentCta: (meeting: MeetingInfo) => ImminentCta
  readonly onStartLiveMeeting: (meeting: MeetingInfo) => void
  readonly onOpenInProgressThread: (target: InProgressTarget) => void
  readonly onOpenMeetingThreadTarget: (target: ThreadTarget) => void
  /** Absent in a browser, unless on-call actions are on. */
  readonly renderCaptureIndicator?: (
    row: InProgressRowView,
    options?: { readonly variant?: CaptureVariant },
  ) => ReactNode
}

const MeetingActionsContext = createContext<MeetingActions | null>(null)

export const MeetingActionsProvider = (props: { readonly actions: MeetingActions; readonly children: ReactNode }) => (
  <MeetingActionsContext value={props.actions}>{props.children}</MeetingActionsContext>
)

export const useMeetingActions = (): MeetingActions => {
  const actions = use(MeetingActionsContext)
  if (!actions) throw new Error(MEETING_ACTIONS_MISSING_TEXT)
  return actions
}

export const activateMeeting = (actions: MeetingActions, meeting: MeetingInfo, kind: "open" | "prep"): void =>
  kind === "open" ? actions.onOpenMeeting(meeting) : actions.onPrepMeeting(meeting)
