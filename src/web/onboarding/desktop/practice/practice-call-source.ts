import { Data, Effect, Schema, Stream } from "effect"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import type { BareInvokeChannel } from "#contract/bridge/channel-schemas.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { ManualCaptureSession } from "#contract/capture/recording-control.ts"
import { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { jsonRequest, JsonRequestError } from "#web/api/client/json-request.ts"
import { streamSseEvents } from "#web/api/streams/stream-sse-events.ts"
import { getDesktopBridge } from "#web/base/desktop-bridge-client.ts"
import { storedValue } from "#web/base/storage/persisted-atom.ts"
import { makeListenerSet } from "#web/base/listener-set.ts"
import { type PracticeSegment, toPracticeSegment } from "./practice-segment.ts"

export class PracticeCaptureError extends Data.TaggedError("PracticeCaptureError")<{ readonly message: string }> {}

export interface PracticeCallDeps {
  readonly ipc: {
    /** Null when the main process records something else, or can't record. */
    readonly startCapture: () => Promise<ManualCaptureSession | null>
    readonly stopCapture: () => Promise<unknown>
  }
  readonly api: { readonly deletePracticeSession: (sessionId: string) => Promise<unknown> }
}

export interface PracticeCallSource {
  /** Rejects with a `PracticeCaptureError`, also while a capture is still recording. Replaces one that has ended. */
  readonly start: () => Promise<{ readonly sessionId: string }>
  readonly onSegment: (listener: (segment: PracticeSegment) => void) => () => void
  /** Never rejects. Stops the running capture, also one that was left behind by a reload of the page. */
  readonly stop: () => Promise<void>
}

const START = IpcChannel.PracticeCaptureStart

const sessionPath = (group: string, sessionId: string) => `${API_V1_PREFIX}/${group}/${encodeURIComponent(sessionId)}`

/** Never reconnects, because the practice call works without a transcript too. Returns the function that closes it. */
const followTranscript = (sessionId: string, onSegment: (segment: PracticeSegment) => void) => {
  const controller = new AbortController()
  const { signal } = controller
  const url = `${sessionPath("transcript/sessions", sessionId)}/stream`
  console.info("practice_sse_connecting", { sessionId })
  streamSseEvents({ url, schema: TranscriptSegmentMessage, eventTypes: ["transcript"], signal }).pipe(
    Stream.runForEach((message) =>
      Effect.sync(() => {
        console.info("practice_sse_segment", { length: message.text.length, type: message.type })
        onSegment(toPracticeSegment(message))
      }),
    ),
    Effect.catch((error) => Effect.sync(() => console.warn("practice_sse_error", { error }))),
    (reading) => Effect.runFork(reading, { signal }),
  )
  return () => controller.abort()
}

interface RunningCapture {
  readonly sessionId: string
  readonly closeTranscript: () => void
}

/** Stands for the session of a capture whose start has no answer yet. The microphone may be open already. */
const UNANSWERED = ""

/** Stored, because a reload of the page leaves no time to stop the capture. With the window, the capture ends too. */
const runningSession = storedValue({
  key: "orvo.onboarding.practice-session",
  schema: Schema.String,
  area: "session",
  perUser: true,
})

/** The backend still holds these. Stored, because an outage or a quit may come before their deletion. */
const heldSessions = storedValue({
  key: "orvo.onboarding.held-practice-sessions",
  schema: Schema.fromJsonString(Schema.Array(Schema.String)),
  perUser: true,
})

const heldIds = () => heldSessions.read() ?? []

const deleteSession = async (sessionId: string): Promise<void> => {
  await jsonRequest(sessionPath("desktop/sessions", sessionId), { method: "DELETE" }).catch((error: unknown) => {
    // Nothing is left to delete, such as when the answer to the first deletion was lost.
    if (!(error instanceof JsonRequestError && error.status === 404)) throw error
  })
  const left = heldIds().filter((id) => id !== sessionId)
  heldSessions.write(left.length > 0 ? left : null)
}

export const deleteEndedSessions = (): Promise<unknown> =>
  Promise.allSettled(
    heldIds()
      .filter((id) => id !== runningSession.read())
      .map(deleteSession),
  )

/** Records the user's microphone for the practice call, and keeps nothing of it. */
export const makePracticeCallSource = ({ api, ipc }: PracticeCallDeps): PracticeCallSource => {
  const segments = makeListenerSet<PracticeSegment>()
  const left = runningSession.read()
  let running: RunningCapture | null = left === null ? null : { sessionId: left, closeTranscript: () => {} }

  const ignoringFailure = (step: Promise<unknown>, failure: string) =>
    step.catch((error: unknown) => console.warn(failure, { error }))

  const discard = ({ closeTranscript, sessionId }: RunningCapture) => {
    closeTranscript()
    // The main process ends a session that no page has heard of.
    if (sessionId === UNANSWERED) return
    return ignoringFailure(api.deletePracticeSession(sessionId), "practice session delete failed")
  }

  return {
    start: async () => {
      if (!running) runningSession.write(UNANSWERED)
      const session = await ipc.startCapture().catch((error: unknown) => {
        throw new PracticeCaptureError({ message: `${START} failed: ${String(error)}` })
      })
      if (!session) throw new PracticeCaptureError({ message: `${START} did not return a session` })
      if (running) void discard(running)
      const { sessionId } = session
      runningSession.write(sessionId)
      heldSessions.write([...heldIds(), sessionId])
      running = { sessionId, closeTranscript: followTranscript(sessionId, segments.emit) }
      return { sessionId }
    },
    onSegment: segments.add,
    stop: async () => {
      runningSession.write(null)
      if (!running) return
      const stopped = running
      running = null
      await ignoringFailure(ipc.stopCapture(), "practice stopCapture failed")
      await discard(stopped)
    },
  }
}

const invoke = <S extends Schema.ConstraintDecoder<unknown>>(channel: BareInvokeChannel, answer: S) =>
  Effect.runPromise(getDesktopBridge().invoke(channel, {}, answer))

let pageSource: PracticeCallSource | undefined

/** One source per page, as there is one microphone. */
export const practiceCallSource = (): PracticeCallSource =>
  (pageSource ??= makePracticeCallSource({
    ipc: {
      startCapture: async () =>
        getDesktopBridge().isAvailable ? invoke(START, Schema.NullOr(ManualCaptureSession)) : null,
      stopCapture: () => invoke(IpcChannel.PracticeCaptureStop, EmptyPayload),
    },
    api: { deletePracticeSession: deleteSession },
  }))
