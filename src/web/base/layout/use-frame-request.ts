import { useEffect, useState } from "react"

export interface FrameRequest {
  /** Runs the work at the next animation frame, in place of whatever was waiting for it. */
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

/** Thins events that come faster than the screen is drawn, such as pointer moves, to one update a frame. */
export const useFrameRequest = (): FrameRequest => {
  const [frame] = useState(makeFrameRequest)
  useEffect(() => frame.cancel, [frame])
  return frame
}
