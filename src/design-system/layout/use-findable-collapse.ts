import { type TransitionEvent, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react"
import { flushSync } from "react-dom"
import { usePrefersReducedMotion } from "../hooks/use-prefers-reduced-motion.ts"

const ROWS = "grid-template-rows"

const isStillMoving = (grid: Element): boolean =>
  grid
    .getAnimations()
    .some(
      (motion) =>
        motion instanceof CSSTransition && motion.transitionProperty === ROWS && motion.playState === "running",
    )

/** The browser removes the attribute when it finds a match, whether or not the owner then opens the section. */
const keepHidden = (content: HTMLElement, value: string): (() => void) => {
  const hide = () => content.hasAttribute("hidden") || content.setAttribute("hidden", value)
  const observer = new MutationObserver(hide)
  hide()
  observer.observe(content, { attributeFilter: ["hidden"] })
  return () => {
    observer.disconnect()
    content.removeAttribute("hidden")
  }
}

interface Section {
  readonly open: boolean
  readonly disabled: boolean
  readonly toggle: () => void
}

/**
 * A section whose grid row grows and shrinks. The keyboard skips the content of a closed section, but the browser's
 * find-in-page finds it and opens the section. The content element carries `data-collapse-content`.
 */
export const useFindableCollapse = ({ open, disabled, toggle }: Section) => {
  const gridRef = useRef<HTMLElement>(null)
  const contentRef = useRef<HTMLDivElement>(null)
  const prefersReducedMotion = usePrefersReducedMotion()
  // Both change after the transition: hiding the content would cut it short, and unclipped content would overlap what
  // follows.
  const [isHidden, setHidden] = useState(!open)
  const [isOverflowVisible, setOverflowVisible] = useState(open)
  if (open && isHidden) setHidden(false)
  if (!open && isOverflowVisible) setOverflowVisible(false)
  if (!open && !isHidden && prefersReducedMotion) setHidden(true)

  const onTransitionOver = (event: TransitionEvent) => {
    if (event.target !== event.currentTarget || event.propertyName !== ROWS || isStillMoving(event.currentTarget))
      return
    setOverflowVisible(open)
    setHidden(!open)
  }

  useLayoutEffect(() => {
    // An element that isn't rendered has no transition, and so no event for its end.
    if (!open && gridRef.current?.checkVisibility?.() === false) setHidden(true)
  }, [open])

  useLayoutEffect(() => {
    if (isHidden && contentRef.current) return keepHidden(contentRef.current, disabled ? "" : "until-found")
  }, [isHidden, disabled])

  // The browser scrolls to its match right after this event, so the section must have its full height by then.
  const reveal = useEffectEvent((event: Event) => {
    const grid = gridRef.current
    const isOwn =
      event.target instanceof Element && event.target.closest("[data-collapse-content]") === contentRef.current
    if (!grid || !isOwn || open || disabled) return
    grid.style.transition = "none"
    flushSync(() => {
      setOverflowVisible(true)
      toggle()
    })
    grid.getBoundingClientRect()
    grid.style.transition = ""
  })

  useEffect(() => {
    const content = contentRef.current
    const onBeforeMatch = (event: Event) => reveal(event)
    content?.addEventListener("beforematch", onBeforeMatch)
    return () => content?.removeEventListener("beforematch", onBeforeMatch)
  }, [])

  return { gridRef, contentRef, onTransitionOver, isClipped: !(open && (isOverflowVisible || prefersReducedMotion)) }
}
