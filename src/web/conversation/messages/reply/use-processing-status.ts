import { useEffect, useState } from "react"

export type ProcessingStage = "thinking" | "working" | "waiting"

export const PROCESSING_STATUS_STEP_MS = 1000

interface Steps {
  readonly resetKey: unknown
  readonly hadWork: boolean
  /** The statuses that this turn has asked for, in order. */
  readonly sequence: ReadonlyArray<ProcessingStage>
  /** How far into the sequence the shown status may be. */
  readonly reach: number
}

const noSteps = (resetKey: unknown): Steps => ({ resetKey, hadWork: false, sequence: [], reach: 0 })

/** What a turn is doing. Each status stays for a second at least, so that it can be read. */
export const useProcessingStatus = (
  workItems: ReadonlyArray<unknown>,
  isGenerating: boolean,
  resetKey: unknown,
  isSlow: boolean,
  isWaitingOnUser: boolean,
): ProcessingStage | undefined => {
  const [steps, setSteps] = useState(() => noSteps(resetKey))
  const { reach, sequence } = steps
  const hadWork = steps.hadWork || workItems.length > 0
  const wanted = hadWork || isSlow ? "working" : "thinking"
  if (steps.resetKey !== resetKey || (!isGenerating && sequence.length > 0)) setSteps(noSteps(resetKey))
  else if (isGenerating && sequence.at(-1) !== wanted) setSteps({ ...steps, hadWork, sequence: [...sequence, wanted] })
  else if (isGenerating && hadWork !== steps.hadWork) setSteps({ ...steps, hadWork })

  const shownIndex = Math.min(reach, sequence.length - 1)
  const isHeld = shownIndex === reach
  useEffect(() => {
    if (!isHeld) return
    const release = () => setSteps((held) => ({ ...held, resetKey, reach: reach + 1 }))
    const timer = setTimeout(release, PROCESSING_STATUS_STEP_MS)
    return () => clearTimeout(timer)
  }, [isHeld, reach, resetKey])

  if (isGenerating) return sequence[shownIndex]
  return isWaitingOnUser ? "waiting" : undefined
}
