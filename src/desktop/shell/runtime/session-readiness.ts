export interface SessionReadiness {
  /** Somebody is signed in and past onboarding: reminders, the tray's calendar and meeting detection may run. */
  readonly isSessionReady: () => boolean
  /** Grows at every end of a session, so that work which began in an earlier one can drop its result. */
  readonly sessionEpoch: () => number
  readonly isOnboardingComplete: () => boolean
  readonly completeOnboarding: () => void
  readonly endSession: () => void
}

/** Kept in memory only: the web app reports anew, each time it loads, that onboarding is done. */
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
