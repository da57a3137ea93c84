import type { CallTranscriptWire } from "#web/api/calls/call-transcript.ts"
import type { Call } from "./call.ts"

/** The finished utterances of an ended call. */
export const storedTranscriptOf = (
  { attendees, id, startedAt, transcript }: Call,
  endedAt: number,
): CallTranscriptWire => {
  const secondsAt = (ms: number) => (ms - startedAt) / 1000
  const segments = transcript
    .filter(({ type }) => type === "complete")
    .map(({ participantId, participantName, spokenStartRelative, text, timestamp }) => {
      const endTime = secondsAt(Date.parse(timestamp))
      return {
        speaker: participantName ?? participantId,
        speakerRole: attendees.get(participantId)?.participant.role ?? "unknown",
        text,
        startTime: spokenStartRelative ?? endTime,
        endTime,
        isFinal: true,
      }
    })
  const participants = [...attendees.values()].flatMap(({ participant }) => participant.name ?? [])
  return { sessionId: id, segments, participants, duration: secondsAt(endedAt), gaps: [] }
}
