import type { DesktopParticipantEvent, TranscriptChunk } from "#contract/capture/transcript.ts"

const SETTLED_AFTER_MS = 30_000

/**
 * Follows who is in a call, to tell when a message in its chat reaches them: a chat shows nobody what was written before
 * they joined.
 */
export const makeCallAudience = (monotonicNowMs = () => performance.now()) => {
  /** Whether each participant is the host, by the SDK's id. */
  const present = new Map<string, boolean>()
  const guestsHeard = new Set<string>()
  let lastJoinAtMs = monotonicNowMs()

  /** The SDK doesn't say who the user is. Somebody alone may be the user, and so may a host who talks while waiting. */
  const isUserAccompanied = () => present.size > 1 || guestsHeard.size > 0

  return {
    noteParticipant: ({ isHost, kind, sourceParticipantId }: DesktopParticipantEvent): void => {
      if (kind === "leave") {
        present.delete(sourceParticipantId)
        guestsHeard.delete(sourceParticipantId)
        return
      }
      // Every resumed recording reports again who is there.
      if (!present.has(sourceParticipantId)) lastJoinAtMs = monotonicNowMs()
      present.set(sourceParticipantId, isHost)
    },
    noteLine: ({ sourceParticipantId = "" }: TranscriptChunk): void => {
      if (present.get(sourceParticipantId) !== true) guestsHeard.add(sourceParticipantId)
    },
    /** Whether somebody besides the user is there, and nobody has joined for a while. */
    isComplete: (): boolean => isUserAccompanied() && monotonicNowMs() - lastJoinAtMs >= SETTLED_AFTER_MS,
  }
}
