import { useEffect, useEffectEvent, useState } from "react"
import { useIsLeaving } from "../presence.tsx"

const MARK_CLICK_DEFER_MS = 300

/** Delays a click, so that a double click can replace it. Further clicks during the delay are ignored. */
export const useDeferredClick = (onClick: () => void) => {
  const [isWaiting, setWaiting] = useState(false)
  const isLeaving = useIsLeaving()
  if (isLeaving && isWaiting) setWaiting(false)

  const fire = useEffectEvent(() => {
    setWaiting(false)
    onClick()
  })
  useEffect(() => {
    if (!isWaiting) return
    const timer = setTimeout(() => fire(), MARK_CLICK_DEFER_MS)
    return () => clearTimeout(timer)
  }, [isWaiting])

  return { start: () => setWaiting(true), cancel: () => setWaiting(false) }
}
