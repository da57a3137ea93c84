import { useCallback, useEffect, useRef, useState } from "react"
import type { PracticeCallSource } from "./practice-call-source.ts"
import { mergePracticeSegment, type PracticeSegment } from "./practice-segment.ts"

type Phase = "idle" | "live" | "ended"

interface Listeners {
  readonly onSegment: (segment: PracticeSegment) => void
  readonly onLive: () => void
  readonly onFailure: (error: unknown) => void
}

/** One capture, from its start to its only stop. It ends by itself with the first complete utterance. */
const beginCapture = (source: PracticeCallSource, { onFailure, onLive, onSegment }: Listeners) => {
  let ending: Promise<void> | null = null
  const stopListening = source.onSegment((segment) => {
    onSegment(segment)
    if (segment.isFinal) void end()
  })
  const starting = source.start()
  const end = (): Promise<void> => {
    stopListening()
    // The microphone may open only after this call, so what a late start brings is stopped too.
    return (ending ??= starting.then(source.stop, () => {}))
  }
  starting.then(
    () => ending === null && onLive(),
    (error: unknown) => {
      stopListening()
      onFailure(error)
    },
  )
  return { end }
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

  const start = useCallback(() => {
    if (!source || current.current) return
    const capture = beginCapture(source, {
      onSegment: (segment) => setTranscript((held) => mergePracticeSegment(held, segment)),
      onLive: () => setPhase("live"),
      onFailure: (error) => {
        if (current.current === capture) current.current = null
        console.warn("practice capture start failed", { error })
      },
    })
    current.current = capture
  }, [source])

  const release = useCallback(async () => {
    const capture = current.current
    current.current = null
    await capture?.end()
  }, [])

  const end = useCallback(async () => {
    if (!source) return
    await release()
    if (current.current === null) setPhase("ended")
  }, [source, release])

  useEffect(() => () => void release(), [release])

  return { phase, transcript, start, end }
}
