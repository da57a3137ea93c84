/*
 * Splits a session's suggestions into shown and dismissed ones, and sends dismissals. A card
 * counts as dismissed when the stream says so or when its id is in the local state, which is
 * filled before the write starts, so the card goes without waiting for the backend.
 */
import { useMemo, useState } from "react"
import { WhisperGroup } from "#web/api/assistance/whisper-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { useWhisperSession, type WhisperOptions } from "./whisper-session.ts"
import { writeFailureMessage } from "./write-failure.ts"

const sendDismissal = ApiClient.mutation(WhisperGroup, "dismissWhisperSuggestion")

const NONE: ReadonlyArray<string> = []

export const useWhisperSuggestions = ({ botSessionId, isCallLive = true, onError }: WhisperOptions) => {
  const { error, isLoading, suggestions: all } = useWhisperSession(botSessionId, isCallLive)
  const [hidden, setHidden] = useState({ botSessionId, ids: NONE })
  // Hidden ids belong to one session. Setting the state during the render makes React render again
  // at once, before a list with the former session's ids is committed.
  if (hidden.botSessionId !== botSessionId) setHidden({ botSessionId, ids: NONE })
  const { run } = useWrite(sendDismissal)

  const lists = useMemo(() => {
    const dismissedSuggestions = all.filter(({ dismissed, id }) => dismissed || hidden.ids.includes(id))
    return {
      suggestions: all.filter((suggestion) => !dismissedSuggestions.includes(suggestion)),
      dismissedSuggestions,
      dismissedDetectionIds: new Set(dismissedSuggestions.map(({ detectionId }) => detectionId)) as ReadonlySet<string>,
    }
  }, [all, hidden])

  /** Not rolled back on failure: a card that came back would get in the way of a call. */
  const dismissSuggestion = async (suggestionId: string): Promise<void> => {
    if (botSessionId === null) return
    // Built on the held state, so two dismissals before the next render both stay.
    setHidden((held) => ({ ...held, ids: [...held.ids, suggestionId] }))
    const result = await run({ path: { id: botSessionId, suggestionId } })
    if (result.ok || result.isAbandoned) return
    const message = writeFailureMessage(result.error, "Failed to dismiss suggestion")
    console.warn("[whisper] Dismiss API failed, card stays hidden:", message)
    onError?.(message)
  }

  return { ...lists, isLoading, error, dismissSuggestion }
}
