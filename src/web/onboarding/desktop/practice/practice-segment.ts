import type { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"

export interface PracticeSegment {
  readonly speaker: string
  readonly speakerRole: "user"
  readonly text: string
  readonly startTime: number
  readonly endTime: number
  readonly isFinal: boolean
}

/** Nobody else is on the call, so whatever was heard is the user's. */
export const toPracticeSegment = ({ participantName, text, type }: TranscriptSegmentMessage): PracticeSegment => ({
  speaker: participantName ?? "You",
  speakerRole: "user",
  text,
  startTime: 0,
  endTime: 0,
  isFinal: type === "complete",
})

type Transcript = ReadonlyArray<PracticeSegment>

/** A segment that is still open is replaced by its next version. */
export const mergePracticeSegment = (transcript: Transcript, segment: PracticeSegment): Transcript => {
  const open = transcript.findLastIndex(
    ({ isFinal, speaker, startTime }) => !isFinal && speaker === segment.speaker && startTime === segment.startTime,
  )
  return open === -1 ? [...transcript, segment] : transcript.with(open, segment)
}

export const isOwnPracticeSegment = (segment: { readonly speaker: string; readonly speakerRole?: string }): boolean =>
  segment.speakerRole === "user" || segment.speaker === "Host" || segment.speaker === "You"
