/** An element on screen and then its ancestors, which stand in when it is removed, each with its place in the content. */
export type ScrollAnchor = ReadonlyArray<{ readonly element: HTMLElement; readonly offset: number }>

/** From layout offsets, which neither scrolling nor an entrance animation changes. */
const pageOffsetOf = (element: Element | null): number =>
  element instanceof HTMLElement ? element.offsetTop + pageOffsetOf(element.offsetParent) : 0

const offsetIn = (scroller: HTMLElement, element: HTMLElement) => pageOffsetOf(element) - pageOffsetOf(scroller)

/** The first innermost element that reaches below `top`, with its ancestors up to `parent`. */
const firstBelow = (parent: HTMLElement, top: number): ReadonlyArray<HTMLElement> => {
  for (const child of parent.children) {
    if (!(child instanceof HTMLElement) || child.dataset["scrollAnchor"] === "never") continue
    const { bottom, height } = child.getBoundingClientRect()
    if (height === 0 || bottom <= top) continue
    const inner = firstBelow(child, top)
    if (inner.length > 0 || !(child.firstElementChild instanceof HTMLElement)) return [...inner, child]
  }
  return []
}

/** Marks what is being read. An element with `data-scroll-anchor="never"` is passed over. */
export const findScrollAnchor = (scroller: HTMLElement): ScrollAnchor =>
  firstBelow(scroller, scroller.getBoundingClientRect().top).map((element) => ({
    element,
    offset: offsetIn(scroller, element),
  }))

/** Scrolls by as much as the content above the anchor has grown or shrunk, and returns the anchor at its new place. */
export const keepAnchorInPlace = (scroller: HTMLElement, anchor: ScrollAnchor): ScrollAnchor => {
  const shown = anchor.filter(({ element }) => element.offsetParent !== null)
  const moved = shown.map(({ element }) => ({ element, offset: offsetIn(scroller, element) }))
  const shift = (moved[0]?.offset ?? 0) - (shown[0]?.offset ?? 0)
  // Even an assignment that changes nothing would stop a smooth scroll.
  if (shift !== 0) scroller.scrollTop += shift
  return moved
}
