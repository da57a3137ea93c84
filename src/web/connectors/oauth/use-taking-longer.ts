import { useEffect, useEffectEvent } from "react"

export const TAKING_LONGER_MS = 30_000

/** Calls back once `isActive` has lasted for the delay. */
export const useTakingLonger = (isActive: boolean, callback: () => void, delayMs = TAKING_LONGER_MS): void => {
  const onTimeout = useEffectEvent(callback)
  useEffect(() => {
    if (!isActive) return
    const timer = setTimeout(() => onTimeout(), delayMs)
    return () => clearTimeout(timer)
  }, [isActive, delayMs])
}
