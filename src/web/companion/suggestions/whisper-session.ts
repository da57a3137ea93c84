import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { use, useEffect } from "react"
import type { DetectionEvent, SuggestionEvent } from "#web/api/assistance/whisper-events.ts"
import { followStream } from "#web/api/streams/follow-stream.ts"
import {
  beginReplay,
  feedbackEntityKey,
  type FeedbackMap,
  type FeedbackReplay,
  NO_FEEDBACK,
  receiveFeedback,
  scoresOf,
  settleReplay,
} from "./feedback-rows.ts"
import { feedbackScoreCacheAtom, rememberFeedbackScore } from "./feedback-score-cache.ts"
import { isTerminalStreamError, logWhisperFailure, whisperSource } from "./whisper-stream.ts"

/** A connection that has sent no feedback for this long has finished its replay. */
export const FEEDBACK_SETTLE_MS = 2000

const CONNECTION_ERROR = "Connection error"

export interface WhisperSession {
  /** Newest first, as are the detections. */
  readonly suggestions: ReadonlyArray<SuggestionEvent>
  readonly detections: ReadonlyArray<DetectionEvent>
  /** Null until the first feedback has arrived, or the replay has ended without any. */
  readonly scores: FeedbackMap | null
  /** Until the first connection has opened or failed. */
  readonly isLoading: boolean
  readonly error: string | null
}

const NO_SESSION: WhisperSession = { suggestions: [], detections: [], scores: new Map(), isLoading: false, error: null }
const noSessionAtom = Atom.readable(() => NO_SESSION)

/** The views that follow a session, each with what it knows about the call. */
const viewsAtom = Atom.family((_botSessionId: string) => Atom.make<ReadonlyArray<{ readonly isCallLive: boolean }>>([]))

const putFirst = <Item extends { readonly id: string }>(item: Item, items: ReadonlyArray<Item>) => [
  item,
  ...items.filter(({ id }) => id !== item.id),
]

/** One connection for all views of a session: a panel that closes must not end the stream of the one that replaces it. */
const whisperSessionAtom = Atom.family((botSessionId: string) =>
  Atom.make((get): WhisperSession => {
    let session: WhisperSession = { ...NO_SESSION, scores: null, isLoading: true }
    const change = (fields: Partial<WhisperSession>) => get.setSelf((session = { ...session, ...fields }))

    let replay = NO_FEEDBACK
    const showFeedback = (next: FeedbackReplay) => {
      const [before, scores] = [scoresOf(replay), scoresOf(next)]
      replay = next
      for (const key of new Set([...before.keys(), ...scores.keys()])) {
        if (before.get(key) !== scores.get(key)) rememberFeedbackScore(get.registry, key, scores.get(key) ?? null)
      }
      change({ scores })
    }
    /** The replay is complete: feedback that isn't in it was cleared while no view followed the session. */
    const settle = () => {
      showFeedback(settleReplay(replay))
      const remembered = get.registry.get(feedbackScoreCacheAtom)
      const entities = [
        ...session.suggestions.map(({ id }) => feedbackEntityKey("suggestion", id)),
        ...session.detections.map(({ id }) => feedbackEntityKey("detection", id)),
      ]
      for (const key of entities) {
        if (remembered.get(key) && !session.scores?.has(key)) rememberFeedbackScore(get.registry, key, null)
      }
    }
    let settleTimer: ReturnType<typeof setTimeout> | undefined
    const settleWhenQuiet = () => {
      clearTimeout(settleTimer)
      settleTimer = setTimeout(settle, FEEDBACK_SETTLE_MS)
    }

    let views = get.once(viewsAtom(botSessionId))
    let stop: (() => void) | null = null
    const follow = () => {
      const source = whisperSource(botSessionId, () => views.some(({ isCallLive }) => isCallLive))
      stop = followStream(source, {
        onOpen: () => {
          replay = beginReplay(replay)
          settleWhenQuiet()
          change({ isLoading: false, error: null })
        },
        onEvent: (event) => {
          if ("detectionId" in event) return change({ suggestions: putFirst(event, session.suggestions) })
          if ("quote" in event) return change({ detections: putFirst(event, session.detections) })
          showFeedback(receiveFeedback(replay, event))
          settleWhenQuiet()
        },
        onDrop: (failure) => {
          clearTimeout(settleTimer)
          logWhisperFailure(botSessionId, failure)
          change({ isLoading: false })
        },
        onEnd: (failure) => {
          stop = null
          clearTimeout(settleTimer)
          logWhisperFailure(botSessionId, failure)
          const error = isTerminalStreamError(failure) ? CONNECTION_ERROR : null
          change({ isLoading: false, scores: scoresOf(replay), error })
        },
      })
    }

    // A stream that has stopped starts again, with all that it showed, when the call is live again or a new view retries.
    get.subscribe(viewsAtom(botSessionId), (next) => {
      const added = next.find((view) => !views.includes(view))
      views = next
      if (stop === null && added && (added.isCallLive || session.error !== null)) follow()
    })
    get.addFinalizer(() => {
      stop?.()
      clearTimeout(settleTimer)
    })
    follow()
    return session
  }),
)

/** What the backend has said about a call so far. Null opens nothing. */
export const useWhisperSession = (botSessionId: string | null, isCallLive: boolean): WhisperSession => {
  const registry = use(RegistryContext)
  const session = useAtomValue(botSessionId === null ? noSessionAtom : whisperSessionAtom(botSessionId))
  useEffect(() => {
    if (botSessionId === null) return
    const view = { isCallLive }
    registry.update(viewsAtom(botSessionId), (views) => [...views, view])
    return () => registry.update(viewsAtom(botSessionId), (views) => views.filter((other) => other !== view))
  }, [botSessionId, isCallLive, registry])
  return session
}

export interface WhisperOptions {
  readonly botSessionId: string | null
  readonly isCallLive?: boolean | undefined
  /** Gets the message of a write that failed. */
  readonly onError?: ((message: string) => void) | undefined
}

export const useWhisperDetections = (
  botSessionId: string | null,
  { isCallLive = true }: Pick<WhisperOptions, "isCallLive"> = {},
) => {
  const { detections, isLoading } = useWhisperSession(botSessionId, isCallLive)
  return { detections, isLoading }
}
