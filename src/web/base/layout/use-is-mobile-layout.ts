import { useSyncExternalStore } from "react"

/** The styles' medium breakpoint, so that what is drawn and how it is styled change together. */
const wideQuery = () => matchMedia("(min-width: 48rem)")

const subscribe = (onChange: () => void): (() => void) => {
  const query = wideQuery()
  query.addEventListener("change", onChange)
  return () => query.removeEventListener("change", onChange)
}

export const useIsMobileLayout = (): boolean => useSyncExternalStore(subscribe, () => !wideQuery().matches)
