import { type ParsedLocation, useRouter } from "@tanstack/react-router"
import { type RefObject, useEffect } from "react"

/** How long to wait for the data that gives a page its earlier height. */
const RESTORE_MS = 2000

const entryOf = ({ state }: ParsedLocation): string | undefined => state.__TSR_key

/** Retries until the page is long enough, or until the user scrolls or types. Returns the function that stops it. */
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

/**
 * The scroll container is shared by all pages: this starts a new page at the top, and restores the position on Back.
 */
export const PageScroll = ({ scroller }: { readonly scroller: RefObject<HTMLElement | null> }): null => {
  const router = useRouter()
  useEffect(() => {
    /** Scroll positions by history entry. */
    const positions = new Map<string | undefined, number>()
    let stopRestoring = () => {}
    const unsubscribes = [
      router.subscribe("onBeforeLoad", ({ fromLocation, pathChanged }) => {
        if (pathChanged && fromLocation) positions.set(entryOf(fromLocation), scroller.current?.scrollTop ?? 0)
      }),
      router.subscribe("onRendered", ({ pathChanged, toLocation }) => {
        if (!pathChanged || !scroller.current) return
        stopRestoring()
        stopRestoring = restoreScroll(scroller.current, positions.get(entryOf(toLocation)) ?? 0)
      }),
    ]
    return () => [...unsubscribes, stopRestoring].forEach((end) => end())
  }, [router, scroller])
  return null
}
