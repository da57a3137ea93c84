import { type RefObject, useLayoutEffect, useRef } from "react"

/** Scrolls the list, and not the page around it, just far enough to show the meeting's row. Once per mount. */
export const useScrollMeetingIntoView = (container: RefObject<HTMLElement | null>, meetingId: string | null): void => {
  const hasScrolled = useRef(false)
  useLayoutEffect(() => {
    const region = container.current
    if (hasScrolled.current || !region || meetingId === null) return
    const row = [...region.querySelectorAll("li")].find(({ dataset }) => dataset.meetingId === meetingId)
    if (!row) return
    hasScrolled.current = true
    const [inner, outer] = [row.getBoundingClientRect(), region.getBoundingClientRect()]
    region.scrollBy({ top: inner.top < outer.top ? inner.top - outer.top : Math.max(inner.bottom - outer.bottom, 0) })
  })
}
