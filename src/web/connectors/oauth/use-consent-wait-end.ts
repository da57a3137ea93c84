import { useEffect, useEffectEvent } from "react"

const CONSENT_WAIT_MS = 20_000

/** A consent page that is closed reports nothing, so the wait for it ends when the user is back, or after a while. */
export const useConsentWaitEnd = (isWaiting: boolean, onEnd: () => void): void => {
  const end = useEffectEvent(onEnd)
  useEffect(() => {
    if (!isWaiting) return
    const onFocus = () => end()
    const onVisibilityChange = () => document.visibilityState === "visible" && end()
    const timer = setTimeout(() => end(), CONSENT_WAIT_MS)
    window.addEventListener("focus", onFocus)
    document.addEventListener("visibilitychange", onVisibilityChange)
    return () => {
      clearTimeout(timer)
      window.removeEventListener("focus", onFocus)
      document.removeEventListener("visibilitychange", onVisibilityChange)
    }
  }, [isWaiting])
}
