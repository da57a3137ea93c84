import { useCallback, useEffect, useLayoutEffect, useRef } from "react"
import { findScrollAnchor, keepAnchorInPlace, type ScrollAnchor } from "./scroll-anchor.ts"

const NEAR_BOTTOM_PX = 50

export interface ConversationScrollOptions {
  /** Values whose change means new content below. Content that grows without a render is followed too. */
  readonly deps: ReadonlyArray<unknown>
  readonly topMessageId?: string | null | undefined
  readonly bottomMessageId?: string | null | undefined
  /** Changes when another conversation is shown. */
  readonly resetKey?: unknown
  /** Changes when suggestions appear that must be seen, wherever the user is reading. */
  readonly suggestionScrollSignature?: string | null | undefined
}

/** Opens what it belongs to in place, unlike a menu's trigger or a card whose panel opens beside the conversation. */
const isDisclosure = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest("[aria-expanded]:not([aria-haspopup], [data-opens-beside])") !== null

const hasChanged = (before: ReadonlyArray<unknown> | undefined, now: ReadonlyArray<unknown>) =>
  before?.length !== now.length || now.some((value, index) => !Object.is(value, before[index]))

/**
 * Keeps a conversation at its end until the user scrolls up. From then on the text stays in place, whatever arrives above
 * it: older messages, or the cards and artifacts that follow their messages a moment later.
 */
export const useConversationScroll = (options: ConversationScrollOptions) => {
  const { bottomMessageId, deps, resetKey = null, suggestionScrollSignature = null, topMessageId = null } = options
  const scrollRef = useRef<HTMLDivElement | null>(null)
  const place = useRef({ isAway: false, top: 0, height: 0 })
  const anchor = useRef<ScrollAnchor>([])
  const last = useRef<Required<ConversationScrollOptions> | null>(null)
  /** The user has just opened something, which unfolds downward and must not push itself up. */
  const isUnfolding = useRef(false)

  const follow = useCallback(() => {
    const element = scrollRef.current
    if (!element) return
    if (place.current.isAway) {
      anchor.current = keepAnchorInPlace(element, anchor.current)
      if (anchor.current.length === 0) anchor.current = findScrollAnchor(element)
    } else {
      anchor.current = []
      element.scrollTop = element.scrollHeight
    }
    place.current.top = element.scrollTop
    place.current.height = element.scrollHeight
  }, [])

  useLayoutEffect(() => {
    const before = last.current
    const hasNewSuggestions = suggestionScrollSignature !== (before?.suggestionScrollSignature ?? null)
    last.current = { deps, topMessageId, bottomMessageId, resetKey, suggestionScrollSignature }
    const element = scrollRef.current
    if (!element || !(hasNewSuggestions || hasChanged(before?.deps, deps))) return
    isUnfolding.current = false

    const isSameConversation = before !== null && before.resetKey === resetKey
    const growth = element.scrollHeight - place.current.height
    const hasOlderOnTop =
      isSameConversation &&
      before.topMessageId !== null &&
      before.topMessageId !== topMessageId &&
      growth > 0 &&
      (bottomMessageId === undefined || bottomMessageId === before.bottomMessageId)
    if (hasOlderOnTop) {
      // A list too short to scroll has no anchor.
      if (anchor.current.length === 0) element.scrollTop = place.current.top + growth
      place.current.isAway = true
    } else if (!isSameConversation || (hasNewSuggestions && suggestionScrollSignature !== null)) {
      place.current.isAway = false
    }
    follow()
  })

  // A token renders only the reply, and an image or a font nothing at all, so growth is observed.
  useEffect(() => {
    const element = scrollRef.current
    if (!element) return undefined
    // The browser's own anchoring would correct a second time. It can't replace ours: it does nothing at the very top.
    element.style.overflowAnchor = "none"
    const observer = new ResizeObserver(() => {
      const hasUnfolded = isUnfolding.current && element.scrollHeight !== place.current.height
      if (hasUnfolded) isUnfolding.current = false
      if (hasUnfolded && !place.current.isAway) place.current.height = element.scrollHeight
      else follow()
    })
    for (const box of [element, ...element.children]) observer.observe(box)
    const handleClick = ({ target }: Event) => {
      if (isDisclosure(target)) isUnfolding.current = true
    }
    element.addEventListener("click", handleClick)
    return () => {
      observer.disconnect()
      element.removeEventListener("click", handleClick)
    }
  })

  const handleScroll = useCallback(() => {
    const element = scrollRef.current
    if (!element) return
    const { clientHeight, scrollHeight, scrollTop } = element
    // The event of our own scroll can arrive after the reply has grown again, so only a move upward lets go.
    const mayLetGo = place.current.isAway || scrollTop < place.current.top
    place.current.isAway = mayLetGo && scrollHeight - scrollTop - clientHeight > NEAR_BOTTOM_PX
    if (!place.current.isAway) anchor.current = []
    // The event of our own correction keeps the anchor, or a newly loaded message at the top edge would take its place.
    if (place.current.isAway && scrollTop !== place.current.top) {
      // Scroll events come before the frame's resize observers, so growth may be waiting for its correction.
      keepAnchorInPlace(element, anchor.current)
      anchor.current = findScrollAnchor(element)
    }
    place.current.top = element.scrollTop
  }, [])

  return { scrollRef, handleScroll }
}
