import { useEffect, useState } from "react"

const DRAWN_AT_ONCE = 50
const ROWS_PER_FRAME = 10

/** How many rows of a growing list to draw. A whole page in one frame would stall the scrolling that asked for it. */
export const useDrawnCount = (length: number): number => {
  const [count, setCount] = useState(DRAWN_AT_ONCE)
  if (count > Math.max(length, DRAWN_AT_ONCE)) setCount(Math.max(length, DRAWN_AT_ONCE))
  useEffect(() => {
    if (count >= length) return
    const frame = requestAnimationFrame(() => setCount(count + ROWS_PER_FRAME))
    return () => cancelAnimationFrame(frame)
  }, [count, length])
  return Math.min(count, length)
}
