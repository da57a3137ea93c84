export interface SessionReadiness {
  /** A user is signed in and past onboarding: reminders, the tray's calendar and meeting detection may run. */
  readonly isSessionReady: () => boolean
  /** Incremented when a session ends, so that work that began in an earlier one can discard its result. */
  readonly sessionEpoch: () => number
  readonly isOnboardingComplete: () => boolean
  readonly completeOnboarding: () => void
  readonly endSession: () => void
}

/** Kept in memory only, because the web app reports the completed onboarding each time it loads. */
export const makeSessionReadiness = (hasToken: () => boolean): SessionReadiness => {
  let onboardingComplete = false
  let epoch = 0
  return {
    isSessionReady: () => hasToken() && onboardingComplete,
    sessionEpoch: () => epoch,
    isOnboardingComplete: () => onboardingComplete,
    completeOnboarding: () => void (onboardingComplete = true),
    endSession: () => {
      onboardingComplete = false
      epoch += 1
    },
  }
}
