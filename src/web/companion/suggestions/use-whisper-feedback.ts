/*
 * Sends thumbs, and the taking back of them, to the backend and works out which thumb each entity
 * shows. A click joins a shared list of unsaved clicks while it is being written. When the write
 * ends it leaves that list, and a saved one goes into the score cache first. The returned map lays
 * the cache over the session's streamed scores and the unsaved clicks over both. Cache and list
 * are shared atoms, so a click in one view also shows in the others.
 */
import { useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { useCallback, useLayoutEffect, useMemo, useRef } from "react"
import { WhisperGroup } from "#web/api/assistance/whisper-group.ts"
import {
  type FeedbackEntityType,
  type FeedbackScore,
  SUGGESTION_FEEDBACK_SUBMITTED_EVENT,
  WHISPER_FEEDBACK_SUBMITTED_EVENT,
} from "#web/api/assistance/whisper.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import type { Optimistic } from "#web/api/hooks/optimistic.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { feedbackEntityKey, type FeedbackMap } from "./feedback-rows.ts"
import { feedbackScoreCacheAtom, rememberFeedbackScore } from "./feedback-score-cache.ts"
import { useWhisperSession, type WhisperOptions } from "./whisper-session.ts"
import { writeFailureMessage } from "./write-failure.ts"

export interface FeedbackChange {
  readonly entityId: string
  readonly entityType: FeedbackEntityType
  /** Without one the user's feedback is cleared. */
  readonly score?: FeedbackScore | undefined
  readonly comment?: string | undefined
  /** For a suggestion of another call than the hook's. */
  readonly botSessionId?: string | null | undefined
}

type SessionChange = FeedbackChange & { readonly botSessionId: string }

const sendScore = ApiClient.mutation(WhisperGroup, "submitWhisperFeedback")
const sendClearing = ApiClient.mutation(WhisperGroup, "clearWhisperFeedback")

/**
 * Without a score the path alone names what to clear, so a comment given with such a change isn't
 * sent.
 */
const send = ({ botSessionId: id, comment, entityId, entityType, score }: SessionChange): Promise<unknown> =>
  score
    ? sendScore({ path: { id }, payload: { entityId, entityType, score, comment: comment ?? null } })
    : sendClearing({ path: { id, entityType, entityId } })

const keyOf = ({ entityId, entityType }: FeedbackChange) => feedbackEntityKey(entityType, entityId)

/** Clicks whose writes are running or queued, oldest first. */
const unsavedAtom = Atom.keepAlive(Atom.make<ReadonlyArray<readonly [key: string, score: FeedbackScore | null]>>([]))

const showAtOnce =
  (change: FeedbackChange): Optimistic =>
  (registry) => {
    // This tuple is the identity of the click: it is taken out of the list by reference, so the
    // end of one write doesn't remove an equal click on the same entity.
    const click = [keyOf(change), change.score ?? null] as const
    registry.update(unsavedAtom, (clicks) => [...clicks, click])
    return (isSaved) => {
      // The cache must have the score before the click leaves the list, or the map would fall back
      // to the older score in between.
      if (isSaved) rememberFeedbackScore(registry, ...click)
      registry.update(unsavedAtom, (clicks) => clicks.filter((other) => other !== click))
    }
  }

const trackScore = ({ botSessionId, entityId, entityType, score }: SessionChange) => {
  const name = entityType === "suggestion" ? SUGGESTION_FEEDBACK_SUBMITTED_EVENT : WHISPER_FEEDBACK_SUBMITTED_EVENT
  getAnalytics().trackEvent(name, { botSessionId, entityId, entityType, score })
}

/** The thumbs on a call's suggestions and detections, the same in every view. */
export const useWhisperFeedback = ({ botSessionId, isCallLive = true, onError }: WhisperOptions) => {
  const { error, scores } = useWhisperSession(botSessionId, isCallLive)
  const cache = useAtomValue(feedbackScoreCacheAtom)
  const unsaved = useAtomValue(unsavedAtom)
  const feedbackByEntity = useMemo((): FeedbackMap => {
    // For equal keys the last entry wins. A streamed thumbs_up with an unsaved null gives null,
    // and the next line then drops the entity. Nulls have to stay until the layers are merged, or
    // the older thumb would show through.
    const latest = new Map([...(scores ?? []), ...cache, ...unsaved])
    return new Map([...latest].flatMap(([key, score]) => (score === null ? [] : [[key, score] as const])))
  }, [scores, cache, unsaved])

  // The key names the entity and not the score, so a thumb and its clearing share one.
  const { run } = useWrite(send, { key: (change) => `whisper-feedback:${keyOf(change)}`, optimistic: showAtOnce })
  const latestOnError = useRef(onError)
  useLayoutEffect(() => {
    latestOnError.current = onError
  })

  // Stable, because the memoised messages of a thread get it.
  const submitFeedback = useCallback(
    async (given: FeedbackChange): Promise<void> => {
      const session = given.botSessionId ?? botSessionId
      if (session === null) return
      const change = { ...given, botSessionId: session }
      // Only a given thumb is tracked, and before its write, so one that fails to save is counted
      // too.
      if (change.score) trackScore(change)
      const result = await run(change)
      if (result.ok || result.isAbandoned) return
      const verb = change.score ? "submit" : "clear"
      const message = writeFailureMessage(result.error, `Failed to ${verb} feedback`)
      console.warn(`[whisper] ${verb} feedback failed:`, message)
      latestOnError.current?.(message)
    },
    [botSessionId, run],
  )

  return { feedbackByEntity, submitFeedback, isLoading: scores === null, error }
}
