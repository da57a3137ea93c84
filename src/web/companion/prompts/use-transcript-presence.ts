import { useCallback, useState } from "react"
import { useHasTranscript } from "#web/meetings/live/use-has-transcript.ts"

export type TranscriptPresence = "hasTranscript" | "empty" | "unknown"

/** Whether anything has been said in a call. `TranscriptProbe` finds it out. */
export const useTranscriptPresence = (sessionId: string | null) => {
  const { hasTranscript, markHasTranscript } = useHasTranscript(sessionId)
  const [emptySessionId, setEmptySessionId] = useState<string | null>(null)
  const isKnownEmpty = sessionId !== null && sessionId === emptySessionId
  const presence: TranscriptPresence = hasTranscript ? "hasTranscript" : isKnownEmpty ? "empty" : "unknown"
  return {
    presence,
    markHasTranscript,
    setKnownEmpty: useCallback((isEmpty: boolean) => setEmptySessionId(isEmpty ? sessionId : null), [sessionId]),
  }
}
