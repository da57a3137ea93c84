import { useEffect, useState } from "react"
import { useTakingLonger } from "./use-taking-longer.ts"

export const CONNECT_BUSY_TIMEOUT_MS = 20_000

/**
 * The busy state of a button that sends the user to a consent page. Nothing reports that they have closed that page, so
 * it also ends when they are back in this window, or after a while.
 */
export const useRoundTripBusy = () => {
  const [isBusy, setBusy] = useState(false)
  useTakingLonger(isBusy, () => setBusy(false), CONNECT_BUSY_TIMEOUT_MS)
  useEffect(() => {
    if (!isBusy) return
    const end = () => setBusy(false)
    const endIfVisible = () => document.visibilityState === "visible" && end()
    window.addEventListener("focus", end)
    document.addEventListener("visibilitychange", endIfVisible)
    return () => {
      window.removeEventListener("focus", end)
      document.removeEventListener("visibilitychange", endIfVisible)
    }
  }, [isBusy])
  return [isBusy, setBusy] as const
}
