import { useEffect, useRef } from "react"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { linksMatch } from "#contract/meeting-link/meeting-key.ts"
import { TrayStartCommandPayload } from "#contract/overlay/tray.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { type BridgeOverride, useBridgePush, useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"
import type { StartTranscribing } from "#web/desktop/recording/manual-start.ts"
import type { RecordingChoices } from "../actions/imminent-meeting.ts"
import type { JoinMeeting } from "../bots/use-join-meeting.ts"
import { trayStartMode } from "./tray-start-mode.ts"
import { type CallInProgress, useCallsInProgress } from "./use-calls-in-progress.ts"

export const TRAY_START_DEDUP_MS = 30_000

interface Props extends RecordingChoices, BridgeOverride {
  readonly startTranscribing: StartTranscribing
  readonly onJoinMeeting: JoinMeeting
}

const isRecorded = (calls: ReadonlyArray<CallInProgress>, eventId: string, link: string): boolean =>
  calls.some(({ row, meeting }) => meeting?.id === eventId || linksMatch(row.meetingLink, link))

/** Starts the meeting whose row was clicked in the tray, in the mode that the user has chosen for it. */
export const TrayStartCommandRelay = ({ startTranscribing, onJoinMeeting, bridge, ...choices }: Props) => {
  const calls = useCallsInProgress()
  /** Accepted starts by event id, for the time until their call shows among those in progress. */
  const inFlight = useRef(new Map<string, { readonly at: number; readonly meetingLink: string }>())

  useEffect(() => {
    for (const [eventId, { meetingLink }] of inFlight.current) {
      if (isRecorded(calls, eventId, meetingLink)) inFlight.current.delete(eventId)
    }
  }, [calls])

  useBridgePush(useDesktopBridge(bridge), IpcChannel.TrayStartCommand, TrayStartCommandPayload, (command) => {
    const { calendarEventId, seriesId, title, meetingLink } = command
    const refuse = (why: string) => console.warn(`[TrayStartCommandRelay] ${why}`, { calendarEventId })
    const now = Date.now()
    const earlier = inFlight.current.get(calendarEventId)
    if (earlier && now - earlier.at < TRAY_START_DEDUP_MS) return refuse("start already in flight")
    if (isRecorded(calls, calendarEventId, meetingLink)) return refuse("meeting already recording; ignoring start")
    const decision = trayStartMode(command, choices)
    if ("refusal" in decision) return refuse(decision.refusal)

    const { mode, overrulesDoNotRecord } = decision
    getAnalytics().trackEvent("desktop.tray.start.dispatched", { mode, dnr_override: overrulesDoNotRecord })
    inFlight.current.set(calendarEventId, { at: now, meetingLink })
    if (mode === "notetaker") {
      startTranscribing({ kind: "tray_meeting", calendarEventId, seriesId, meetingLink, threadId: null })
    } else {
      onJoinMeeting({ id: calendarEventId, title, meetingLink }, { silent: true })
    }
  })

  return null
}
