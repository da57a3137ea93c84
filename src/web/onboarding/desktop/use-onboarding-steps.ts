import { useCallback, useState } from "react"

export const ONBOARDING_STEPS = ["permissions", "walkthroughLanding", "practiceCall", "recap"] as const
export type OnboardingStep = (typeof ONBOARDING_STEPS)[number]

const stepAfter = (step: OnboardingStep): OnboardingStep => ONBOARDING_STEPS[ONBOARDING_STEPS.indexOf(step) + 1] ?? step

export const useOnboardingSteps = (initial: OnboardingStep = "permissions") => {
  const [step, goTo] = useState(initial)
  return { step, goTo, goNext: useCallback(() => goTo(stepAfter), []) }
}
