import { useEffect, useEffectEvent } from "react"
import { useWhisperSession, type WhisperOptions } from "./whisper-session.ts"

interface Options extends Omit<WhisperOptions, "onError"> {
  readonly onSuggestion: () => void
}

/** Signals each new suggestion, so that the thread can fetch its message. One that is sent again isn't new. */
export const useLiveCallSuggestionThreadSync = ({ botSessionId, isCallLive = true, onSuggestion }: Options): void => {
  // The list holds each id once and never loses one.
  const count = useWhisperSession(botSessionId, isCallLive).suggestions.length
  const signal = useEffectEvent(onSuggestion)
  useEffect(() => {
    if (botSessionId !== null && count > 0) signal()
  }, [botSessionId, count])
}
