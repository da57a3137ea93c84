import { Effect } from "effect"
import { useRef } from "react"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import { runInSession } from "#web/base/auth/user-session.ts"
import { saveInTime } from "../save-in-time.ts"
import type { OnboardingUserType } from "./use-onboarding-reports.ts"
import { useOnboardingSettings } from "./use-onboarding-settings.ts"

/** Before each attempt that the user waits for. */
const PAUSES_MS = [0, 1000, 3000]
/** Before each further one. */
const LATER_PAUSE_MS = 30_000

/**
 * Records that onboarding is done, and then opens the app. Neither a lasting failure nor a missing answer holds the user
 * back. The attempts go on in the open app, because the next start would show the onboarding again.
 */
export const useOnboardingCompletion = (
  userType: OnboardingUserType | null,
  onComplete: (gettingStartedThreadId: string | null) => void,
) => {
  const { completeOnboarding, recordOnboardingAck } = useOnboardingSettings()
  const hasStarted = useRef(false)
  const hasReported = useRef(false)

  const report = (completedAt: string | null, persisted: boolean) => {
    if (userType === null || hasReported.current) return
    hasReported.current = true
    const properties = { user_type: userType, onboarding_completed_at: completedAt, persisted }
    getAnalytics().trackEvent(DESKTOP_EVENTS.OnboardingCompleted, properties)
  }

  const record = async (pausesMs: ReadonlyArray<number>) => {
    for (const pauseMs of pausesMs) {
      await runInSession(Effect.sleep(pauseMs))
      const recorded = (await recordOnboardingAck()) && (await completeOnboarding())
      if (recorded) return recorded
    }
    return null
  }

  const persist = async () => {
    const attempts = record(PAUSES_MS)
    const completion = await saveInTime(() => attempts)
    if (!completion) {
      console.error("desktop onboarding completion did not fully persist; proceeding anyway")
      void attempts.then(async (recorded) => {
        while (!recorded) recorded = await record([LATER_PAUSE_MS])
      })
      return false
    }
    report(completion.onboardingCompletedAt, true)
    onComplete(completion.gettingStartedThreadId)
    return true
  }

  return {
    hasStarted: () => hasStarted.current,
    complete: async (): Promise<void> => {
      if (hasStarted.current) return
      hasStarted.current = true
      getAnalytics().trackEvent(DESKTOP_EVENTS.OnboardingStepCompleted, { step: "recap" })
      const isDone = await persist().catch((error: unknown) => {
        console.error("desktop onboarding completion failed; proceeding to app anyway", { error })
        return false
      })
      if (isDone) return
      report(null, false)
      onComplete(null)
    },
  }
}
