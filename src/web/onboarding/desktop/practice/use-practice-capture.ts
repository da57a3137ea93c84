import { useCallback, useEffect, useRef, useState } from "react"
import { useAppReturn } from "../use-app-return.ts"
import type { PracticeCallSource } from "./practice-call-source.ts"
import { mergePracticeSegment, type PracticeSegment } from "./practice-segment.ts"

type Phase = "idle" | "live" | "ended"

interface Listeners {
  readonly onSegment: (segment: PracticeSegment) => void
  readonly onLive: () => void
  readonly onFailure: (error: unknown) => void
}

/** One capture, stopped exactly once: by its first complete utterance or by `end`. */
const beginCapture = (source: PracticeCallSource, { onFailure, onLive, onSegment }: Listeners) => {
  let ending: Promise<void> | null = null
  let isLive = false
  const stopListening = source.onSegment((segment) => {
    onSegment(segment)
    if (segment.isFinal) void end()
  })
  let starting = source.start()
  const end = (): Promise<void> => {
    stopListening()
    // The start may still be waiting for its answer, so the stop follows it.
    return (ending ??= starting.then(source.stop, () => {}))
  }
  starting.then(
    () => {
      isLive = true
      if (ending === null) onLive()
    },
    (error: unknown) => {
      stopListening()
      onFailure(error)
    },
  )
  /** The main process refuses while the microphone is still open. */
  const reopen = () => {
    if (isLive && ending === null) starting = starting.then((session) => source.start().catch(() => session))
  }
  return { end, reopen }
}

export interface PracticeCapture {
  readonly phase: Phase
  readonly transcript: ReadonlyArray<PracticeSegment>
  /** Does nothing while a capture is running. */
  readonly start: () => void
  readonly end: () => void
}

/** No capture outlives the view. */
export const usePracticeCapture = (source: PracticeCallSource | null): PracticeCapture => {
  const [phase, setPhase] = useState<Phase>("idle")
  const [transcript, setTranscript] = useState<ReadonlyArray<PracticeSegment>>([])
  const current = useRef<ReturnType<typeof beginCapture>>(null)
  const wasRefused = useRef(false)

  const start = useCallback(() => {
    if (!source || current.current) return
    const capture = beginCapture(source, {
      onSegment: (segment) => setTranscript((held) => mergePracticeSegment(held, segment)),
      onLive: () => setPhase("live"),
      onFailure: (error) => {
        if (current.current === capture) {
          current.current = null
          wasRefused.current = true
        }
        console.warn("practice capture start failed", { error })
      },
    })
    current.current = capture
    wasRefused.current = false
  }, [source])

  const release = useCallback(async () => {
    const capture = current.current
    current.current = null
    wasRefused.current = false
    await capture?.end()
  }, [])

  const end = useCallback(async () => {
    if (!source) return
    await release()
    if (current.current === null) setPhase("ended")
  }, [source, release])

  useEffect(() => () => void release(), [release])
  // The main process stops the capture when the window closes, and starts none without a window.
  useAppReturn(() => {
    if (wasRefused.current) start()
    else current.current?.reopen()
  })

  return { phase, transcript, start, end }
}
