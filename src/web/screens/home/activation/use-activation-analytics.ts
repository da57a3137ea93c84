import { useEffect, useRef } from "react"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { activationState } from "./home-activation.ts"
import type { useHomeActivation } from "./use-home-activation.ts"

/** Reports the activation state once per visit, and each prompt that unlocks while the page is open. */
export const useActivationAnalytics = (
  { activation, isLoading, rawCompletedCallCount: count }: ReturnType<typeof useHomeActivation>,
  hasLocks: boolean,
): void => {
  const isReported = useRef(false)
  const unlockedBefore = useRef<ReadonlyArray<string> | null>(null)

  const state = activationState(activation.effectiveCompletedCallCount)
  useEffect(() => {
    if (isLoading || isReported.current) return
    isReported.current = true
    const properties = { activation_state: state, ...(count !== null && { completed_call_count: count }) }
    getAnalytics().trackEvent("desktop.home.landing.viewed", properties)
  }, [isLoading, state, count])

  const unlocked = activation.prompts.flatMap(({ key, lockLabel }) => (lockLabel === null ? key : [])).join()
  useEffect(() => {
    if (isLoading || !hasLocks) return
    const keys = unlocked.split(",")
    const known = unlockedBefore.current ?? keys
    for (const key of keys)
      if (!known.includes(key)) getAnalytics().trackEvent("desktop.home.quickprompt.unlocked", { prompt_key: key })
    unlockedBefore.current = keys
  }, [isLoading, hasLocks, unlocked])
}
