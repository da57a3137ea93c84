import { useCallback, useSyncExternalStore } from "react"

export const useMediaQuery = (query: string): boolean => {
  const subscribe = useCallback(
    (onChange: () => void) => {
      const list = matchMedia(query)
      list.addEventListener("change", onChange)
      return () => list.removeEventListener("change", onChange)
    },
    [query],
  )
  return useSyncExternalStore(subscribe, () => matchMedia(query).matches)
}

/** Uses the medium breakpoint of the style sheets, so that markup and styles change together. */
export const useIsMobileLayout = (): boolean => !useMediaQuery("(min-width: 48rem)")
