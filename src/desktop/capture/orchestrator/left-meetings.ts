import { logInfo, NONE } from "../../common/log-lines.ts"
import { logSafeLink } from "../../common/log-safe-url.ts"
import { type CallIdentity, type CapturedCall, positivelyIdentifiesSameCall } from "./call-identity.ts"
import type { OrchestratorDeps } from "./collaborators.ts"

const LEFT_MEETING_QUARANTINE_MS = 30_000

export interface LeftMeeting extends CallIdentity {
  /** Null while the call is still open in the meeting app. */
  endedAtMs: number | null
  /** A start intent armed after this one is the user's word that they want the call recorded after all. */
  readonly intentSeqAtLeave: number
}

type Deps = Pick<OrchestratorDeps, "callIntents" | "meetingDetector" | "now" | "runFork">

const describe = ({ meetingLink, recallWindowId }: CallIdentity) => ({
  meetingHost: logSafeLink(meetingLink),
  windowId: recallWindowId ?? NONE,
})

/** The calls whose recording the user stopped. Detected again, they must not be recorded again by themselves. */
export const makeLeftMeetings = ({ callIntents, meetingDetector, now, runFork }: Deps) => {
  let leftMeetings: ReadonlyArray<LeftMeeting> = []

  const openEntriesFor = (call: CallIdentity) =>
    leftMeetings.filter((entry) => entry.endedAtMs === null && positivelyIdentifiesSameCall(entry, call))

  const dropExpired = () => {
    leftMeetings = leftMeetings.filter(
      ({ endedAtMs }) => endedAtMs === null || now() - endedAtMs <= LEFT_MEETING_QUARANTINE_MS,
    )
  }

  return {
    /** Answers the identity that was added, or null when the call had been left already. */
    armLeftMeeting: (stopped: CapturedCall, endedAtMs: number | null): CallIdentity | null => {
      // Once the stopped call has ended, what the detector tracks is the next call, which nobody has left.
      const current = endedAtMs === null ? meetingDetector.currentMeeting() : null
      const identity = {
        meetingLink: stopped.sdkLink ?? current?.meetingLink ?? null,
        recallWindowId: stopped.recallWindowId ?? current?.recallWindowId ?? null,
      }
      if (openEntriesFor(identity).length > 0) return null
      leftMeetings = [...leftMeetings, { ...identity, endedAtMs, intentSeqAtLeave: callIntents.lastArmedSeq() }]
      runFork(
        logInfo("Left-meeting suppression armed", { ...describe(identity), entryEndedAtMs: endedAtMs ?? "<armed>" }),
      )
      return identity
    },

    startQuarantine: (ended: CallIdentity): void => {
      for (const entry of openEntriesFor(ended)) {
        entry.endedAtMs = now()
        runFork(
          logInfo("Left-meeting suppression quarantine started (call ended)", {
            ...describe(entry),
            quarantineMs: LEFT_MEETING_QUARANTINE_MS,
          }),
        )
      }
      dropExpired()
    },

    /** A detection without a link could be any call that was left. */
    suppressing: (detected: CallIdentity): LeftMeeting | null => {
      dropExpired()
      return (
        leftMeetings.find((entry) => detected.meetingLink === null || positivelyIdentifiesSameCall(entry, detected)) ??
        null
      )
    },

    clearLeftMeeting: (call: CallIdentity): void => {
      leftMeetings = leftMeetings.filter((entry) => !positivelyIdentifiesSameCall(entry, call))
    },

    clear: (): void => void (leftMeetings = []),
  }
}
