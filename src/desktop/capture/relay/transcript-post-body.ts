import type { TranscriptChunk } from "#contract/capture/transcript.ts"
import type { TranscriptPost } from "../../shell/backend/api-bodies.ts"

export const toPostBody = (chunk: TranscriptChunk, sentAtMs: number): TranscriptPost => {
  const { sourceParticipantId, spokenEndAt, spokenEndBasis, spokenStartRelative } = chunk
  return {
    text: chunk.text,
    participantName: chunk.speaker,
    participantId: chunk.speaker ?? "unknown",
    isFinal: chunk.isFinal,
    utteranceId: chunk.utteranceId,
    ...(spokenStartRelative !== null && { spokenStartRelative }),
    ...(spokenEndAt !== undefined && { transcriptionLagMs: Math.round(sentAtMs - spokenEndAt) }),
    ...(spokenEndBasis !== undefined && { transcriptionLagBasis: spokenEndBasis }),
    ...(sourceParticipantId !== undefined && { sourceParticipantId }),
  }
}
