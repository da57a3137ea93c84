import { type ParsedLocation, useRouter } from "@tanstack/react-router"
import { type RefObject, useEffect } from "react"

/** How long a page may take to load what makes it as long as it was. */
const RESTORE_MS = 2000

const entryOf = ({ state }: ParsedLocation): string | undefined => state.__TSR_key

/** Returns the function that gives up. */
const restoreScroll = (scroller: HTMLElement, top: number): (() => void) => {
  const deadline = performance.now() + RESTORE_MS
  const ending = new AbortController()
  const giveUp = () => ending.abort()
  for (const input of ["keydown", "pointerdown", "wheel"]) {
    addEventListener(input, giveUp, { capture: true, passive: true, signal: ending.signal })
  }
  const scroll = () => {
    if (ending.signal.aborted) return
    scroller.scrollTop = top
    if (Math.abs(scroller.scrollTop - top) < 1 || performance.now() > deadline) giveUp()
    else requestAnimationFrame(scroll)
  }
  scroll()
  return giveUp
}

/** The frame's scroller outlives its pages: a new page starts at its top, and Back finds a page where it was left. */
export const PageScroll = ({ scroller }: { readonly scroller: RefObject<HTMLElement | null> }): null => {
  const router = useRouter()
  useEffect(() => {
    const left = new Map<string | undefined, number>()
    let stopRestoring = () => {}
    const unsubscribes = [
      router.subscribe("onBeforeLoad", ({ fromLocation, pathChanged }) => {
        if (pathChanged && fromLocation) left.set(entryOf(fromLocation), scroller.current?.scrollTop ?? 0)
      }),
      router.subscribe("onRendered", ({ pathChanged, toLocation }) => {
        if (!pathChanged || !scroller.current) return
        stopRestoring()
        stopRestoring = restoreScroll(scroller.current, left.get(entryOf(toLocation)) ?? 0)
      }),
    ]
    return () => [...unsubscribes, stopRestoring].forEach((end) => end())
  }, [router, scroller])
  return null
}
