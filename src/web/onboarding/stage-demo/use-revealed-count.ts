import { type RefObject, useEffect, useRef, useState } from "react"

/** How many of the times have passed since the first render. Those still to come are dropped once it stops running. */
export const useRevealedCount = (timesMs: ReadonlyArray<number>, isRunning: boolean): number => {
  const [count, setCount] = useState(0)
  useEffect(() => {
    if (!isRunning) return
    const timers = timesMs.map((time, index) => setTimeout(() => setCount(index + 1), time))
    return () => timers.forEach(clearTimeout)
  }, [timesMs, isRunning])
  return count
}

/** Scrolls a list so far that the piece revealed last is in view. */
export const useFollowRevealed = (count: number, isFollowing: boolean): RefObject<HTMLDivElement | null> => {
  const list = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const scroller = list.current?.parentElement
    const piece = list.current?.children[count - 1]
    if (!isFollowing || !scroller || !piece) return
    const hiddenBelow = piece.getBoundingClientRect().bottom - scroller.getBoundingClientRect().bottom
    if (hiddenBelow > 0) scroller.scrollBy({ top: hiddenBelow + 16, behavior: "smooth" })
  }, [count, isFollowing])
  return list
}
