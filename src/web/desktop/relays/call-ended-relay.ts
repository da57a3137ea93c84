import { useAtomSet } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { useEffect, useRef } from "react"
import { CallEndedPayload } from "#contract/capture/capture-session.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { END_REASON_OF_STOP, type SessionEndReason } from "#web/api/calls/bot-session.ts"
import { useBridgePush, useDesktopBridge } from "../bridge/bridge-hooks.ts"
import { useCaptureState } from "../recording/use-capture-state.ts"

export interface EndedDesktopCall {
  readonly meetingLink: string | null
  /** The backend's session of the recording; null when there was none. */
  readonly sessionId: string | null
  readonly reason: SessionEndReason
  readonly endedAt: Date
  readonly startedAt: Date | null
}

const REMEMBERED_CALLS = 50

/** Oldest first. */
export const endedDesktopCallsAtom = Atom.keepAlive(Atom.make<ReadonlyArray<EndedDesktopCall>>([]))

export const CallEndedRelay = () => {
  const setEndedCalls = useAtomSet(endedDesktopCallsAtom)
  const { recording } = useCaptureState()
  // The capture state forgets its session before the end of the call is announced.
  const lastSession = useRef<string | null>(null)
  useEffect(() => {
    if (!recording.active) return
    const sessionId = recording.backendSessionId
    lastSession.current = sessionId
    // A recording that begins again may go on in the same session.
    if (sessionId !== null) setEndedCalls((calls) => calls.filter((call) => call.sessionId !== sessionId))
  }, [recording, setEndedCalls])
  useBridgePush(useDesktopBridge(), IpcChannel.CallEnded, CallEndedPayload, ({ reason, ...ended }) => {
    const sessionId = lastSession.current
    // Only these two tie a call to a meeting.
    if (ended.meetingLink === null && sessionId === null) return
    const call = { ...ended, reason: END_REASON_OF_STOP[reason], sessionId }
    setEndedCalls((calls) => [...calls, call].slice(-REMEMBERED_CALLS))
  })
  useEffect(() => () => setEndedCalls([]), [setEndedCalls])
  return null
}
