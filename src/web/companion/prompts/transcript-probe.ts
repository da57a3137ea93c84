import { useEffect, useEffectEvent } from "react"
import { followStream } from "#web/api/streams/follow-stream.ts"
import { transcriptSource } from "../transcript/live-transcript-atom.ts"
import { applyTranscriptEntries, EMPTY_TRANSCRIPT_MODEL } from "../transcript/transcript-model.ts"

/** The stream replays the call without saying when it has finished, so only silence shows that there is nothing. */
export const TRANSCRIPT_EMPTY_GRACE_MS = 3000

interface Props {
  readonly sessionId: string
  readonly onHasTranscript: () => void
  readonly onKnownEmpty: (isEmpty: boolean) => void
}

/** Listens to a call until its first finished line. */
export const TranscriptProbe = ({ sessionId, onHasTranscript, onKnownEmpty }: Props): null => {
  const reportTranscript = useEffectEvent(onHasTranscript)
  const reportEmpty = useEffectEvent(onKnownEmpty)

  useEffect(() => {
    let model = EMPTY_TRANSCRIPT_MODEL
    let graceTimer: ReturnType<typeof setTimeout> | undefined
    const reportUnknown = () => {
      clearTimeout(graceTimer)
      reportEmpty(false)
    }
    const stop = followStream(transcriptSource(sessionId), {
      onOpen: () => {
        if (model.sections.length === 0) graceTimer = setTimeout(() => reportEmpty(true), TRANSCRIPT_EMPTY_GRACE_MS)
      },
      onEvent: (entry) => {
        model = applyTranscriptEntries(model, [entry])
        if (model.completeUtteranceCount === 0) return reportUnknown()
        clearTimeout(graceTimer)
        stop()
        reportTranscript()
      },
      onDrop: reportUnknown,
      onEnd: reportUnknown,
    })
    return () => {
      stop()
      reportUnknown()
    }
  }, [sessionId])

  return null
}
