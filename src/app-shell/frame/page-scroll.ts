import { type ParsedLocation, useRouter } from "@tanstack/react-router"
import { type RefObject, useEffect } from "react"

/** How long to wait for more of the data that gives a page its earlier height. */
const RESTORE_MS = 2000

const entryOf = ({ state }: ParsedLocation): string | undefined => state.__TSR_key

/** A page that scrolls inside itself marks the element that does. */
const scrollerIn = (frame: HTMLElement): HTMLElement =>
  frame.querySelector<HTMLElement>("[data-page-scroller]") ?? frame

/**
 * Retries until the page is long enough, or until the user scrolls or types. A list that loads more at its end grows
 * with each try. Returns the function that stops it.
 */
const restoreScroll = (frame: HTMLElement, top: number): (() => void) => {
  let height = 0
  let deadline = performance.now() + RESTORE_MS
  const ending = new AbortController()
  const giveUp = () => ending.abort()
  for (const input of ["keydown", "pointerdown", "wheel"]) {
    addEventListener(input, giveUp, { capture: true, passive: true, signal: ending.signal })
  }
  const scroll = () => {
    if (ending.signal.aborted) return
    const scroller = scrollerIn(frame) // It may come with the page's data.
    scroller.scrollTop = top
    if (scroller.scrollHeight > height) deadline = performance.now() + RESTORE_MS
    height = scroller.scrollHeight
    if (Math.abs(scroller.scrollTop - top) < 1 || performance.now() > deadline) giveUp()
    else requestAnimationFrame(scroll)
  }
  scroll()
  return giveUp
}

/** Starts a new page at the top, and restores the scroll position on Back. */
export const PageScroll = ({ frame }: { readonly frame: RefObject<HTMLElement | null> }): null => {
  const router = useRouter()
  useEffect(() => {
    /** Scroll positions by history entry. */
    const positions = new Map<string | undefined, number>()
    let stopRestoring = () => {}
    const unsubscribes = [
      router.subscribe("onBeforeLoad", ({ fromLocation, pathChanged }) => {
        if (!pathChanged || !fromLocation || !frame.current) return
        positions.set(entryOf(fromLocation), scrollerIn(frame.current).scrollTop)
      }),
      router.subscribe("onRendered", ({ pathChanged, toLocation }) => {
        if (!pathChanged || !frame.current) return
        stopRestoring()
        stopRestoring = restoreScroll(frame.current, positions.get(entryOf(toLocation)) ?? 0)
      }),
    ]
    return () => [...unsubscribes, stopRestoring].forEach((end) => end())
  }, [router, frame])
  return null
}
