import type { SetupPath } from "#web/api/onboarding/booking.ts"

export type OnboardingTakeoverMode = "routed-app" | "pending" | "ftux-wizard" | "read-failed" | "human-led"

/** What is known without a request. */
export interface TakeoverFacts {
  readonly isOnboardingComplete: boolean
  /** The page is an OAuth callback, which has to run before onboarding is complete, too. */
  readonly bypassOnboardingTakeover: boolean
  /** The desktop app has an onboarding of its own. */
  readonly isDesktop: boolean
}

interface TakeoverInput extends TakeoverFacts {
  readonly humanLedOnboardingEnabled: boolean
  readonly flagsReady: boolean
  /** How the user chose to set Orvo up. "pending" and "failed" are states of its read. */
  readonly setupPath: SetupPath | "pending" | "failed" | null
}

export const reachesRoutedApp = (facts: TakeoverFacts): boolean =>
  facts.isOnboardingComplete || facts.bypassOnboardingTakeover || facts.isDesktop

/** Whether a signed-in user sees the app, or first a screen that leads them into it. */
export const onboardingTakeoverMode = (input: TakeoverInput): OnboardingTakeoverMode => {
  if (reachesRoutedApp(input)) return "routed-app"
  if (!input.flagsReady) return "pending"
  if (!input.humanLedOnboardingEnabled) return "ftux-wizard"
  if (input.setupPath === "pending") return "pending"
  if (input.setupPath === "failed") return "read-failed"
  return input.setupPath === "web" ? "ftux-wizard" : "human-led"
}
