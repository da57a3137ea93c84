import { Cause, Deferred, Effect, Exit } from "effect"
import { failureText } from "#web/api/client/failures.ts"
import { DICTATION_MAX_DURATION } from "#web/api/dictation/dictation.ts"
import { joinTranscript } from "../transcript-splice.ts"
import { DictationFailed, type DictationFailure, unavailable } from "./dictation-failed.ts"
import { type DictationSocket, openDictationSocket, type SocketFactory } from "./dictation-socket.ts"
import type { DictationCredential, DictationTicketCache } from "./dictation-ticket-cache.ts"
import { openLevelMeter, openMicrophone, startRecorder, stopTracks } from "./microphone.ts"

const DICTATION_FINISH_GRACE_MS = 2000

export interface DictationEnd {
  /** Also what was heard before a failure. */
  readonly transcript: string
  readonly failure: DictationFailure | null
}

export interface DictationSessionCallbacks {
  readonly onListening: () => void
  readonly onStopping: () => void
  readonly onTranscript: (committed: string, interim: string) => void
  readonly onEnd: (end: DictationEnd) => void
}

export interface DictationStreamSession {
  /** Stops recording. The transcript of what was recorded still arrives. */
  readonly stop: () => void
  /** Ends without `onEnd`, and tells the backend to drop what it has heard. */
  readonly cancel: () => void
  /** Ends without `onEnd`. */
  readonly abandon: () => void
  readonly readLevel: () => number
}

const asFailure = (error: unknown): DictationFailed =>
  error instanceof DictationFailed ? error : unavailable(failureText(error))

/** One dictation: the microphone's audio goes up the socket, and its transcript comes back. */
export const startDictationStreamSession = (
  { createSocket, tickets }: { readonly tickets: DictationTicketCache; readonly createSocket?: SocketFactory },
  callbacks: DictationSessionCallbacks,
): DictationStreamSession => {
  const stopSignal = Deferred.makeUnsafe<void>()
  const failureSignal = Deferred.makeUnsafe<never, DictationFailed>()
  const waitingSlices: Array<Blob> = []
  let hasEnded = false
  let hasMicrophone = false
  let [committed, interim] = ["", ""]
  let readLevel: (() => number) | null = null
  let socket: DictationSocket | null = null

  const raiseStop = () => void Deferred.doneUnsafe(stopSignal, Effect.void)
  const raiseFailure = (reason: string) => void Deferred.doneUnsafe(failureSignal, Effect.fail(unavailable(reason)))
  const hear = (nowCommitted: string, nowInterim: string) => {
    if (hasEnded) return
    committed = nowCommitted
    interim = nowInterim
    callbacks.onTranscript(committed, interim)
  }
  const end = (failure: DictationFailure | null) => {
    if (hasEnded) return
    hasEnded = true
    callbacks.onEnd({ transcript: joinTranscript(committed, interim), failure })
  }

  const connect = (credential: DictationCredential) => {
    const listeners = {
      onInterim: (text: string) => hear(committed, text),
      onFinal: (text: string) => hear(joinTranscript(committed, text), ""),
      onError: (code: number | null) =>
        raiseFailure(code === null ? "connection timed out" : `connection closed ${code}`),
    }
    const opening = Effect.try({
      try: () => openDictationSocket(credential, listeners, createSocket),
      // Not the browser's own message, which quotes the URL with its ticket.
      catch: () => unavailable("socket could not be created"),
    })
    return Effect.acquireRelease(opening, (opened) => Effect.sync(opened.abort))
  }

  const run = Effect.gen(function* () {
    // The ticket is asked for while the user answers the microphone prompt, and may have aged by then.
    const taken = tickets.take()
    const microphone = yield* openMicrophone
    hasMicrophone = true
    for (const track of microphone.getAudioTracks()) track.addEventListener("ended", raiseStop)
    const stopRecorder = yield* startRecorder(
      microphone,
      (slice) => (socket ? socket.send(slice) : waitingSlices.push(slice)),
      () => raiseFailure("recorder error"),
    )
    readLevel = yield* openLevelMeter(microphone)
    if (!hasEnded) callbacks.onListening()

    const stopRecording = Effect.gen(function* () {
      if (!hasEnded) callbacks.onStopping()
      yield* stopRecorder
      stopTracks(microphone)
      readLevel = null
    })

    const fresh = taken.then(tickets.refreshIfStale)
    const ticket = Effect.tryPromise({ try: () => fresh, catch: asFailure })
    const stoppedEarly = yield* Effect.raceFirst(Effect.as(ticket, false), Effect.as(Deferred.await(stopSignal), true))
    if (stoppedEarly) yield* stopRecording

    const connected = yield* connect(yield* ticket)
    socket = connected
    for (const slice of waitingSlices.splice(0)) connected.send(slice)

    if (!stoppedEarly) {
      const stopped = Effect.raceFirst(Deferred.await(stopSignal), Deferred.await(failureSignal))
      yield* Effect.timeoutOption(stopped, DICTATION_MAX_DURATION)
      yield* stopRecording
    }
    yield* Effect.promise(() => connected.finish(DICTATION_FINISH_GRACE_MS))
    if (Deferred.isDoneUnsafe(failureSignal)) return yield* Deferred.await(failureSignal)
  })

  const task = Effect.runFork(Effect.scoped(run))
  task.addObserver((exit) => {
    if (Exit.isSuccess(exit) || Cause.hasInterruptsOnly(exit.cause)) return end(null)
    const { failure, reason } = asFailure(Cause.squash(exit.cause))
    console.warn("Dictation: session failed", { failure, reason })
    end(failure)
  })

  const abandon = () => {
    hasEnded = true
    task.interruptUnsafe()
  }

  return {
    stop: () => {
      if (hasMicrophone) return raiseStop()
      end(null)
      abandon()
    },
    cancel: () => {
      if (!hasEnded) socket?.cancel()
      abandon()
    },
    abandon,
    readLevel: () => readLevel?.() ?? 0,
  }
}
