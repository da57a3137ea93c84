import { logInfo, NONE } from "../../common/log-lines.ts"
import { logSafeLink } from "../../common/log-safe-url.ts"
import { type CallIdentity, type CapturedCall, positivelyIdentifiesSameCall } from "./call-identity.ts"
import type { OrchestratorDeps } from "./collaborators.ts"

const LEFT_MEETING_QUARANTINE_MS = 30_000

export interface LeftMeeting extends CallIdentity {
  /** Null while the call is still open in the meeting app. */
  endedAtMs: number | null
  /** The number of the latest start intent when the user left. A newer intent allows recording the call again. */
  readonly intentSeqAtLeave: number
}

type Deps = Pick<OrchestratorDeps, "callIntents" | "meetingDetector" | "now" | "runFork">

const describe = ({ meetingLink, recallWindowId }: CallIdentity) => ({
  meetingHost: logSafeLink(meetingLink),
  windowId: recallWindowId ?? NONE,
})

/** Remembers the calls whose recording the user stopped, so that they aren't recorded again automatically. */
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
    /** Returns the identity that was added, or null if the call was already marked as left. */
    armLeftMeeting: (stopped: CapturedCall, endedAtMs: number | null): CallIdentity | null => {
      // Once the stopped call has ended, the detector may track the next call, which the user hasn't left.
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

    /** A detection without a link could be any of the calls that the user left. */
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
