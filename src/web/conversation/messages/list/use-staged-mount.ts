import { type RefObject, useEffect, useState } from "react"
import { flushSync } from "react-dom"

export const FIRST_MOUNT_COUNT = 20
const MOUNT_PER_FRAME = 4

const scrollerAround = (element: HTMLElement | null): HTMLElement | null => {
  const parent = element?.parentElement ?? null
  return !parent || /auto|scroll/.test(getComputedStyle(parent).overflowY) ? parent : scrollerAround(parent)
}

/** Makes a change at the top of the list without moving what is on screen. */
const keepingPlace = (list: HTMLElement | null, change: () => void): void => {
  const bottomOf = () => list?.getBoundingClientRect().bottom ?? 0
  const before = bottomOf()
  flushSync(change)
  const scroller = scrollerAround(list)
  if (scroller) scroller.scrollTop += bottomOf() - before
}

/**
 * How many of the first messages aren't mounted yet. A thread opens with its last ones, and the earlier ones follow a few
 * in each frame. An older page isn't staged: the conversation's scroll measures it in the render that brings it.
 */
export const useStagedMount = (listRef: RefObject<HTMLElement | null>, threadId: string, count: number): number => {
  const openedId = count > 0 ? threadId : null
  const beyondFirstMount = Math.max(0, count - FIRST_MOUNT_COUNT)
  const [stage, setStage] = useState({ openedId, waiting: beyondFirstMount })
  if (stage.openedId !== openedId || stage.waiting > beyondFirstMount) setStage({ openedId, waiting: beyondFirstMount })

  useEffect(() => {
    if (stage.waiting === 0) return
    const next = { ...stage, waiting: Math.max(0, stage.waiting - MOUNT_PER_FRAME) }
    const frame = requestAnimationFrame(() => keepingPlace(listRef.current, () => setStage(next)))
    return () => cancelAnimationFrame(frame)
  }, [listRef, stage])

  return stage.waiting
}
