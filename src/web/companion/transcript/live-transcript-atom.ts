import { Atom } from "effect/reactivity"
import { subscribeTranscriptStream, type TranscriptStreamEntry } from "#web/api/calls/call-streams.ts"
import { followStream, type StreamSource } from "#web/api/streams/follow-stream.ts"
import { applyTranscriptEntries, EMPTY_TRANSCRIPT_MODEL, type UtteranceModel } from "./transcript-model.ts"

export const TRANSCRIPT_RECONNECT_INITIAL_MS = 1000
export const TRANSCRIPT_RECONNECT_MAX_MS = 30_000
export const TRANSCRIPT_BACKOFF_RESET_MS = 30_000
export const TRANSCRIPT_GONE_STATUS = 404
/** Bounds the queue in a hidden window, which gets no animation frames. */
export const TRANSCRIPT_FLUSH_THRESHOLD = 500

export type TranscriptStreamStatus = "live" | "reconnecting" | "unavailable"

export interface LiveTranscriptState {
  readonly model: UtteranceModel
  readonly status: TranscriptStreamStatus
}

export const transcriptSource = (sessionId: string): StreamSource<TranscriptStreamEntry> => ({
  connect: ({ onEvent, ...callbacks }) => subscribeTranscriptStream(sessionId, { ...callbacks, onEntry: onEvent }),
  retry: {
    firstMs: TRANSCRIPT_RECONNECT_INITIAL_MS,
    maxMs: TRANSCRIPT_RECONNECT_MAX_MS,
    jitter: 1,
    resetAfterOpenMs: TRANSCRIPT_BACKOFF_RESET_MS,
    shouldRetry: (failure) => failure?.status !== TRANSCRIPT_GONE_STATUS,
  },
})

/** A call's transcript so far. All its views share one connection, and it changes at most once in a frame. */
export const liveTranscriptAtom = Atom.family((sessionId: string) =>
  Atom.make((get): LiveTranscriptState => {
    let state: LiveTranscriptState = { model: EMPTY_TRANSCRIPT_MODEL, status: "live" }
    const queue: Array<TranscriptStreamEntry> = []
    let frame: number | null = null

    const cancelFrame = () => {
      if (frame !== null) cancelAnimationFrame(frame)
      frame = null
    }
    const flush = (status = state.status) => {
      cancelFrame()
      const model = applyTranscriptEntries(state.model, queue.splice(0))
      if (model !== state.model || status !== state.status) get.setSelf((state = { model, status }))
    }

    get.addFinalizer(cancelFrame)
    get.addFinalizer(
      followStream(transcriptSource(sessionId), {
        onEvent: (entry) => {
          if (queue.push(entry) > TRANSCRIPT_FLUSH_THRESHOLD) flush()
          else frame ??= requestAnimationFrame(() => flush())
        },
        onOpen: () => flush("live"),
        onDrop: () => flush("reconnecting"),
        onEnd: () => flush("unavailable"),
      }),
    )
    return state
  }),
)
