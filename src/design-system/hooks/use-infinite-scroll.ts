import { useEffect, useEffectEvent, useState } from "react"

const MARGIN = "200px"

/**
 * Calls `loadMore` when the sentinel comes near the visible part of the scroll container, or of the window without one.
 */
export const useInfiniteScroll = (loadMore: () => void, enabled: boolean) => {
  const [root, rootRef] = useState<Element | null>(null)
  const [sentinel, sentinelRef] = useState<Element | null>(null)
  const load = useEffectEvent(loadMore)
  useEffect(() => {
    if (!enabled || !sentinel) return
    const observer = new IntersectionObserver(
      (entries) => void (entries.some(({ isIntersecting }) => isIntersecting) && load()),
      { root, rootMargin: MARGIN },
    )
    observer.observe(sentinel)
    return () => observer.disconnect()
  }, [enabled, root, sentinel])
  return { rootRef, sentinelRef }
}
