import { Atom, type AtomRegistry } from "effect/reactivity"
import type { FeedbackScore } from "#web/api/assistance/whisper.ts"

export const FEEDBACK_CACHE_LIMIT = 512

/**
 * The last that a stream or a saved write said about each entity; null for cleared feedback. It shows a thumb in every
 * view before the stream has echoed it, and when no stream is open.
 */
export const feedbackScoreCacheAtom = Atom.keepAlive(Atom.make<ReadonlyMap<string, FeedbackScore | null>>(new Map()))

export const rememberFeedbackScore = (
  registry: AtomRegistry.AtomRegistry,
  key: string,
  score: FeedbackScore | null,
): void =>
  registry.update(feedbackScoreCacheAtom, (held) => {
    const others = [...held].filter(([other]) => other !== key)
    return new Map([...others, [key, score] as const].slice(-FEEDBACK_CACHE_LIMIT))
  })
