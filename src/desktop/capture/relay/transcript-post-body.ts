/*
 * Builds the body of a transcript post from a chunk, cutting long strings to the backend's limits
 * and leaving out optional fields the chunk lacks.
 */
import type { TranscriptChunk } from "#contract/capture/transcript.ts"
import { clipped } from "#contract/common/text.ts"
import type { TranscriptPost } from "../../shell/backend/api-bodies.ts"

// The backend refuses longer values.
const MAX_TEXT_LENGTH = 16_384
const MAX_ID_LENGTH = 256

const clippedId = (text: string): string => clipped(text, MAX_ID_LENGTH)

/**
 * `sentAtMs` must come from the same clock as `spokenEndAt`: 1,250.4 and 1,000 give a lag of 250
 * ms.
 */
export const toPostBody = (chunk: TranscriptChunk, sentAtMs: number): TranscriptPost => {
  const { sourceParticipantId, spokenEndAt, spokenEndBasis, spokenStartRelative } = chunk
  // A missing speaker stays missing as the name, but becomes "unknown" as the id.
  const speaker = chunk.speaker && clippedId(chunk.speaker)
  return {
    text: clipped(chunk.text, MAX_TEXT_LENGTH),
    participantName: speaker,
    participantId: speaker ?? "unknown",
    isFinal: chunk.isFinal,
    utteranceId: clippedId(chunk.utteranceId),
    ...(spokenStartRelative !== null && { spokenStartRelative }),
    ...(spokenEndAt !== undefined && { transcriptionLagMs: Math.round(sentAtMs - spokenEndAt) }),
    ...(spokenEndBasis !== undefined && { transcriptionLagBasis: spokenEndBasis }),
    ...(sourceParticipantId !== undefined && { sourceParticipantId: clippedId(sourceParticipantId) }),
  }
}
