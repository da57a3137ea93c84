import { useEffect, useEffectEvent } from "react"

/**
 * Reads again when the user returns to the window, perhaps from changing something elsewhere. For what isn't one query, or
 * isn't always needed: a query has its own `rereadOnFocus`.
 */
export const useRereadOnFocus = (reread: () => void): void => {
  const onFocus = useEffectEvent(reread)
  useEffect(() => {
    const listener = () => onFocus()
    window.addEventListener("focus", listener)
    return () => window.removeEventListener("focus", listener)
  }, [])
}
