import { useSyncExternalStore } from "react"

const subscribe = (onChange: () => void): (() => void) => {
  window.addEventListener("focus", onChange)
  window.addEventListener("blur", onChange)
  return () => {
    window.removeEventListener("focus", onChange)
    window.removeEventListener("blur", onChange)
  }
}

/**
 * For endless animations, each frame of which costs power while the user is in a call. A window that is hidden or
 * minimised has no focus either, and in the desktop app that is the only sign of it: its page always counts as visible.
 */
export const useWindowFocus = (): boolean => useSyncExternalStore(subscribe, () => document.hasFocus())
