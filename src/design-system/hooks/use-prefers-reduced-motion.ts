import { useSyncExternalStore } from "react"

const query = (): MediaQueryList | undefined =>
  typeof matchMedia === "function" ? matchMedia("(prefers-reduced-motion: reduce)") : undefined

const subscribe = (onChange: () => void): (() => void) => {
  const list = query()
  list?.addEventListener("change", onChange)
  return () => list?.removeEventListener("change", onChange)
}

/** For motion that is decided in code; what the style sheet animates stops by itself (motion.css). */
export const usePrefersReducedMotion = (): boolean => useSyncExternalStore(subscribe, () => query()?.matches ?? false)
