import { Effect } from "effect"
import { amplifyLevel } from "#design-system/audio/speech-gate.ts"
import { DICTATION_AUDIO_BITS_PER_SECOND } from "#web/api/dictation/dictation.ts"
import { supportedRecorderType } from "../dictation-support.ts"
import { DictationFailed, unavailable } from "./dictation-failed.ts"

export const DICTATION_RECORDER_SLICE_MS = 100
const RECORDER_STOP_WAIT = "1 second"
const ANALYSER_FFT_SIZE = 512
const CONSTRAINTS = { audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true } }

export const stopTracks = (stream: MediaStream): void => stream.getTracks().forEach((track) => track.stop())

const toFailure = (error: unknown): DictationFailed => {
  const name = (error as Partial<Error> | null)?.name
  const isRefusal = name === "NotAllowedError" || name === "SecurityError"
  return new DictationFailed({
    failure: isRefusal ? "permission" : "unavailable",
    reason: name || "getUserMedia failed",
  })
}

/** Open until the scope ends. */
export const openMicrophone = Effect.acquireRelease(
  Effect.tryPromise({
    try: async (signal) => {
      const stream = await navigator.mediaDevices.getUserMedia(CONSTRAINTS)
      // The browser's prompt can't be withdrawn, and may be answered after the dictation has ended.
      if (signal.aborted) stopTracks(stream)
      return stream
    },
    catch: toFailure,
  }),
  (stream) => Effect.sync(() => stopTracks(stream)),
  { interruptible: true },
)

/** Records until the scope ends. Gives the effect that stops it earlier, and waits for the last slice. */
export const startRecorder = Effect.fnUntraced(function* (
  stream: MediaStream,
  onSlice: (slice: Blob) => void,
  onError: () => void,
) {
  const recorder = yield* Effect.try({
    try: () => {
      const mimeType = supportedRecorderType()
      const options = { audioBitsPerSecond: DICTATION_AUDIO_BITS_PER_SECOND, ...(mimeType && { mimeType }) }
      const started = new MediaRecorder(stream, options)
      started.start(DICTATION_RECORDER_SLICE_MS)
      return started
    },
    catch: () => unavailable("recorder failed to start"),
  })
  recorder.addEventListener("dataavailable", ({ data }) => onSlice(data))
  recorder.addEventListener("error", onError)
  // From the start: a recorder whose microphone is unplugged stops by itself.
  const stopped = new Promise((resolve) => recorder.addEventListener("stop", resolve))
  const stop = Effect.sync(() => recorder.state !== "inactive" && recorder.stop())
  yield* Effect.addFinalizer(() => stop)
  return Effect.andThen(
    stop,
    Effect.timeoutOption(
      Effect.promise(() => stopped),
      RECORDER_STOP_WAIT,
    ),
  )
})

/** Gives the reader of the microphone's level, from 0 to 1; null when there is no meter to be had. */
export const openLevelMeter = (stream: MediaStream) =>
  Effect.gen(function* () {
    const context = yield* Effect.acquireRelease(
      Effect.try(() => new AudioContext()),
      (opened) =>
        Effect.sync(() => void opened.close().catch(() => console.warn("Dictation: audio context close failed"))),
    )
    // A context that stays suspended only shows a flat meter.
    context.resume().catch(() => {})
    const analyser = yield* Effect.try(() => {
      const node = new AnalyserNode(context, { fftSize: ANALYSER_FFT_SIZE })
      context.createMediaStreamSource(stream).connect(node)
      return node
    })
    const samples = new Float32Array(ANALYSER_FFT_SIZE)
    return (): number => {
      analyser.getFloatTimeDomainData(samples)
      return amplifyLevel(Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length))
    }
  }).pipe(
    Effect.orElseSucceed(() => {
      console.warn("Dictation: level meter unavailable")
      return null
    }),
  )
