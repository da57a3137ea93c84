import { useEffect, useState } from "react"

export interface FrameRequest {
  /** Runs the callback in the next animation frame. It replaces one that is still waiting. */
  readonly request: (work: () => void) => void
  readonly cancel: () => void
}

const makeFrameRequest = (): FrameRequest => {
  let frame: number | undefined
  const cancel = () => {
    if (frame !== undefined) cancelAnimationFrame(frame)
    frame = undefined
  }
  return {
    cancel,
    request: (work) => {
      cancel()
      frame = requestAnimationFrame(work)
    },
  }
}

/** Throttles events that come faster than the screen is drawn, such as pointer moves, to one update per frame. */
export const useFrameRequest = (): FrameRequest => {
  const [frame] = useState(makeFrameRequest)
  useEffect(() => frame.cancel, [frame])
  return frame
}
