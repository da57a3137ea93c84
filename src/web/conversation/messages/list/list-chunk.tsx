import { type ReactNode, useEffect, useState } from "react"
import { cn } from "#design-system/styles/cn.ts"

interface ListChunkProps {
  /** The browser may skip the chunk's layout and paint while it is off screen. */
  readonly maySkip: boolean
  readonly children: ReactNode
}

/** A run of messages. It is skipped only once the browser knows its real height: an estimate would move the text. */
export const ListChunk = ({ maySkip, children }: ListChunkProps) => {
  const [isMeasured, setMeasured] = useState(false)
  useEffect(() => {
    // The height is remembered at the end of a frame, so the second frame is the first that is sure to have it.
    let frame = requestAnimationFrame(() => (frame = requestAnimationFrame(() => setMeasured(true))))
    return () => cancelAnimationFrame(frame)
  }, [])
  return (
    // The clip margin is for focus rings.
    <div
      className={cn(
        "[contain-intrinsic-height:auto_0px]",
        maySkip && isMeasured && "[content-visibility:auto] [overflow-clip-margin:16px]",
      )}
    >
      {children}
    </div>
  )
}
