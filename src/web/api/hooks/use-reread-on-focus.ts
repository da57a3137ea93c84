import { useEffect, useEffectEvent } from "react"

/** For what no event announces: reads it again when the user returns to the window, perhaps from changing it elsewhere. */
export const useRereadOnFocus = (reread: () => void, enabled = true): void => {
  const onFocus = useEffectEvent(reread)
  useEffect(() => {
    if (!enabled) return
    const listener = () => onFocus()
    window.addEventListener("focus", listener)
    return () => window.removeEventListener("focus", listener)
  }, [enabled])
}
