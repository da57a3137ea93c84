import { useSyncExternalStore } from "react"

const query = (): MediaQueryList | undefined =>
  typeof matchMedia === "function" ? matchMedia("(prefers-reduced-motion: reduce)") : undefined

const subscribe = (onChange: () => void): (() => void) => {
  const list = query()
  list?.addEventListener("change", onChange)
  return () => list?.removeEventListener("change", onChange)
}

/** For animations that are controlled by code. CSS animations are turned off in motion.css. */
export const usePrefersReducedMotion = (): boolean => useSyncExternalStore(subscribe, () => query()?.matches ?? false)
