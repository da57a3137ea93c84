/*
 * Replaces a placeholder speaker with the last identifying name seen for the same utterance. The
 * names wait in a bounded touched map between calls: a partial with a known name refreshes its
 * entry, and a final reads the entry before removing it.
 */
import { makeTouchedMap } from "./touched-map.ts"

export const MAX_LATCHED_UTTERANCES = 64
const PLACEHOLDER_LABELS = new Set(["guest", "host", "unknown", "anonymous"])

/**
 * Case and outer spaces don't matter, so " GUEST " is a placeholder. A label that is missing,
 * blank or all digits is one too, but "Guest 2" is a name.
 */
export const isIdentifyingSpeaker = (speaker: string | null): boolean => {
  const label = speaker?.trim().toLowerCase() ?? ""
  return !/^[0-9]*$/.test(label) && !PLACEHOLDER_LABELS.has(label)
}

export interface SpeakerLatch {
  readonly resolve: (event: {
    readonly utteranceId: string
    readonly speaker: string | null
    readonly isFinal: boolean
  }) => string | null
  readonly reset: () => void
}

/** Keeps an utterance's speaker steady when the SDK falls back to a placeholder in the middle of it. */
export const makeSpeakerLatch = (): SpeakerLatch => {
  const latched = makeTouchedMap<string, { readonly speaker: string }>(MAX_LATCHED_UTTERANCES)
  return {
    resolve: ({ isFinal, speaker, utteranceId }) => {
      const name = isIdentifyingSpeaker(speaker) ? speaker : (latched.entries.get(utteranceId)?.speaker ?? null)
      if (isFinal) latched.remove(utteranceId)
      else if (name !== null) latched.touch(utteranceId, { speaker: name })
      // With no name latched, the reported label is returned as it came, so "Guest" doesn't turn
      // into null.
      return name ?? speaker
    },
    reset: latched.clear,
  }
}
