/*
 * Turns recordings that can only start and stop into one capture with pauses. `session` holds the
 * current state: null, capturing or paused. Starting and resuming check the permissions first,
 * then open a recording through the bindings and store its session, while a pause stops the
 * recording but keeps the session's start and meeting context for the resume. Ends that nobody
 * asked for clear the session and reach the listeners, except those that a pause explains.
 */
import { randomUUID } from "node:crypto"
import { Effect } from "effect"
import { CaptureError, CapturePermissionError, isBenignStopOfNothing } from "#contract/capture/capture-errors.ts"
import type { CaptureResult, CaptureSession, MeetingContext } from "#contract/capture/capture-session.ts"
import { makeListenerRegistry, type Unsubscribe } from "../../common/listener-registry.ts"
import type { PermissionService } from "../permissions/permission-service.ts"
import type { CaptureSdkBindings } from "./capture-sdk-bindings.ts"

type Feeds = Pick<CaptureSdkBindings, "onAudioLevel" | "onParticipantEvent" | "onTranscript" | "onUnexpectedStop">

/** An earlier capture of the same call, of which the new one is the rest. */
export interface ContinuedCapture {
  /**
   * Times in the new recording are counted from here, not from its own start.
   */
  readonly startedAt: Date
  readonly backendSessionId: string | null
  /** It was paused, so nothing is recorded until it is resumed. */
  readonly isPaused: boolean
}

export interface AudioCaptureManager extends Feeds {
  readonly startCapture: (
    meetingContext: MeetingContext | null,
    continued?: ContinuedCapture | null,
  ) => Effect.Effect<CaptureSession, CaptureError | CapturePermissionError>
  readonly stopCapture: Effect.Effect<CaptureResult, CaptureError>
  readonly pauseCapture: Effect.Effect<CaptureSession, CaptureError>
  readonly resumeCapture: Effect.Effect<CaptureSession, CaptureError | CapturePermissionError>
  readonly currentSession: () => CaptureSession | null
}

export interface AudioCaptureManagerDeps {
  readonly bindings: Feeds & Pick<CaptureSdkBindings, "start" | "stop">
  readonly permissions: Pick<PermissionService, "captureBlockedLive">
  /**
   * Milliseconds on the same clock as `startedAt`, since the two are subtracted.
   */
  readonly now?: (() => number) | undefined
}

/** Shares one subscription among all listeners. It is made when first needed and then kept. */
const fanOut = <T>(source: (listener: (value: T) => void) => Unsubscribe) => {
  const listeners = makeListenerRegistry<T>()
  let subscription: Unsubscribe | undefined
  const connect = () => void (subscription ??= source(listeners.emit))
  return {
    connect,
    add: (listener: (value: T) => void) => {
      connect()
      return listeners.add(listener)
    },
  }
}

/** A capture that can be paused. The SDK can't pause, so a pause ends its recording and a resume starts another. */
export const makeAudioCaptureManager = ({
  bindings,
  now = Date.now,
  permissions,
}: AudioCaptureManagerDeps): AudioCaptureManager => {
  // Held in a variable because `keep` also connects it, while the other feeds are connected only
  // by their first listener.
  const transcript = fanOut(bindings.onTranscript)
  let session: CaptureSession | null = null
  // The recording that `pauseCapture` is stopping right now. It lets `onUnexpectedStop` recognize
  // an end that arrives before the stop has returned, when `session` still says capturing.
  let pendingPauseRecordingId: string | null = null

  // Fails with the permission that is missing, for example "Cannot start capture: microphone
  // permission not granted". The check runs at each start and resume, so a permission withdrawn
  // during a pause is noticed.
  const requirePermissions = (refusal: string) =>
    Effect.flatMap(permissions.captureBlockedLive, (permission) =>
      permission === null
        ? Effect.void
        : new CapturePermissionError({ message: `${refusal}: ${permission} permission not granted`, permission }),
    )

  const keep = (capturing: CaptureSession) => {
    session = capturing
    transcript.connect()
    return capturing
  }

  const clearSession = Effect.sync(() => void (session = null))

  // The session becomes paused only after the stop has succeeded or found nothing to stop. With
  // any other error it stays as it was. Pausing twice therefore succeeds twice.
  const pauseCapture = Effect.gen(function* () {
    const current = session
    if (!current) {
      return yield* new CaptureError({ message: "Cannot pause: no active recording", reason: "no_active_recording" })
    }
    // Must be set before the stop, because the recording can end while the stop is waiting. It is
    // reset even if the stop fails or is interrupted, so that a later end of the same recording is
    // reported.
    pendingPauseRecordingId = current.id
    yield* bindings.stop.pipe(
      Effect.catchIf(isBenignStopOfNothing, () => Effect.void),
      Effect.ensuring(Effect.sync(() => (pendingPauseRecordingId = null))),
    )
    const paused: CaptureSession = { ...current, state: "paused" }
    session = paused
    return paused
  })

  /** Starts a further recording of a capture that began at `startedAt`. */
  const continueCapture = (meetingContext: MeetingContext | null, startedAt: Date) =>
    Effect.map(bindings.start(meetingContext, Math.max(0, (now() - startedAt.getTime()) / 1000)), (segment) =>
      keep({ ...segment, startedAt }),
    )

  const resumeCapture = Effect.gen(function* () {
    const paused = session
    if (paused?.state !== "paused") {
      return yield* new CaptureError({ message: "Cannot resume: no paused recording", reason: "no_active_recording" })
    }
    // A refusal here, or a failed start after it, leaves `session` paused for another try.
    yield* requirePermissions("Cannot resume capture")
    // The new recording gets its own id but keeps the first start. If that was 90 s ago, the
    // recording is started with an offset of 90, and a start that lies ahead of the clock gives 0
    // instead of a negative offset.
    return yield* continueCapture(paused.meetingContext, paused.startedAt)
  })

  const startCapture = Effect.fnUntraced(function* (
    meetingContext: MeetingContext | null,
    continued: ContinuedCapture | null = null,
  ) {
    // Nothing is recorded yet, so no permission is needed and no recording supplies an id. The
    // random one serves until a resume replaces it with that of a real recording.
    if (continued?.isPaused) {
      return keep({ id: randomUUID(), startedAt: continued.startedAt, meetingContext, state: "paused" })
    }
    yield* requirePermissions("Cannot start capture")
    // A new capture takes its start time from the recording, a continued one keeps the earlier
    // time.
    return continued === null
      ? keep(yield* bindings.start(meetingContext))
      : yield* continueCapture(meetingContext, continued.startedAt)
  })

  // A successful stop clears the session. A stop that finds nothing, as during a pause, clears it
  // too but still fails for the caller. After another error the session stays, because the
  // recording may still be running.
  return {
    startCapture,
    stopCapture: bindings.stop.pipe(
      Effect.tap(clearSession),
      Effect.tapError((error) => (isBenignStopOfNothing(error) ? clearSession : Effect.void)),
    ),
    pauseCapture,
    resumeCapture,
    onTranscript: transcript.add,
    onAudioLevel: fanOut(bindings.onAudioLevel).add,
    onParticipantEvent: fanOut(bindings.onParticipantEvent).add,
    // Not shared like the other feeds: each listener has its own subscription. The session is
    // cleared inside it, so an unexpected end changes `session` only while someone is subscribed.
    onUnexpectedStop: (listener) =>
      bindings.onUnexpectedStop((recordingId) => {
        // During a pause nothing is recorded, so this is the late end of an earlier recording.
        if (recordingId === pendingPauseRecordingId || session?.state === "paused") return
        // Cleared before the call, so a listener that asks for `currentSession()` gets null.
        session = null
        listener(recordingId)
      }),
    currentSession: () => session,
  }
}
