/** An element on screen and then its ancestors, which stand in when it is removed, each with its place in the content. */
export type ScrollAnchor = ReadonlyArray<{ readonly element: HTMLElement; readonly offset: number }>

/** From layout offsets, which neither scrolling nor an entrance animation changes. */
const pageOffsetOf = (element: Element | null): number =>
  element instanceof HTMLElement ? element.offsetTop + pageOffsetOf(element.offsetParent) : 0

const measure = (scroller: HTMLElement, elements: ReadonlyArray<HTMLElement>): ScrollAnchor =>
  elements.map((element) => ({ element, offset: pageOffsetOf(element) - pageOffsetOf(scroller) }))

export const anchorAt = (scroller: HTMLElement, element: Element | null | undefined): ScrollAnchor => {
  const elements: Array<HTMLElement> = []
  for (let at = element; at instanceof HTMLElement && at !== scroller; at = at.parentElement) elements.push(at)
  return measure(scroller, elements)
}

/** The first innermost element that begins in view, or takes up all of it. Anything before may still change its height. */
const firstInView = (parent: HTMLElement, view: DOMRect): HTMLElement | undefined => {
  for (const child of parent.children) {
    if (!(child instanceof HTMLElement) || child.dataset["scrollAnchor"] === "never") continue
    const { bottom, height, top } = child.getBoundingClientRect()
    if (height === 0 || bottom <= view.top) continue
    const inner = child.firstChild instanceof HTMLElement ? firstInView(child, view) : undefined
    if (inner) return inner
    if (top >= view.top || bottom >= view.bottom) return child
  }
  return undefined
}

/** Marks what is being read. An element with `data-scroll-anchor="never"` is passed over. */
export const findScrollAnchor = (scroller: HTMLElement): ScrollAnchor =>
  anchorAt(scroller, firstInView(scroller, scroller.getBoundingClientRect()))

/** Measures the anchor again, and tells by how much the content above it has grown. */
export const moveAnchor = (scroller: HTMLElement, before: ScrollAnchor) => {
  // What is empty has lost its text to another element, which stands before it.
  const shown = before.filter(({ element }) => element.offsetHeight > 0)
  const anchor = measure(
    scroller,
    shown.map(({ element }) => element),
  )
  return { anchor, growth: (anchor[0]?.offset ?? 0) - (shown[0]?.offset ?? 0) }
}
