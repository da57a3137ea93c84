/*
 * Picks what stands in for the app until a newcomer is done, and loads that screen only when it is
 * needed. The flags come first, since they tell whether the booking is read at all; its setup path
 * and the facts from the props then go to onboardingTakeoverMode, whose answer selects the screen.
 * A return to the window reads the user again, and the booking too where it is in use.
 */
import { useAtomRefresh } from "@effect/atom-react"
import { currentUserAtom } from "#web/account/current-user.ts"
import { useRereadOnFocus } from "#web/api/hooks/use-reread-on-focus.ts"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { hasFlagClientKey, useFeatureFlag, useFlagsSettled } from "#web/base/flags/use-feature-flag.ts"
import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import { runtimeSetting } from "#web/base/runtime-configuration.ts"
import { onboardingTakeoverMode, type TakeoverFacts } from "./onboarding-takeover-mode.ts"
import { OnboardingSpinner } from "./onboarding-spinner.tsx"
import { SetupPathReadFailed } from "./setup-path-read-failed.tsx"
import { useSetupPath } from "./use-setup-path.ts"

const OnboardingWizard = componentOnDemand(
  async () => (await import("../wizard/onboarding-wizard.tsx")).OnboardingWizard,
  <OnboardingSpinner />,
)

const HumanLedOnboardingPage = componentOnDemand(
  async () => (await import("../human-led/human-led-onboarding-page.tsx")).HumanLedOnboardingPage,
  <OnboardingSpinner />,
)

/**
 * The second argument is the value that holds without the flag: true only if there is both a
 * client key and a scheduler URL.
 */
export const useHumanLedOnboardingFlag = (): boolean =>
  useFeatureFlag(
    FEATURE_FLAGS.ENABLE_HUMAN_LED_ONBOARDING,
    hasFlagClientKey() && runtimeSetting("ONBOARDING_SCHEDULER_URL") !== "",
  )

/** The newcomer may have booked in another tab, or finished in the desktop app, whose window leaves this page visible. */
const useProgressElsewhere = (rereadBooking: (() => void) | null): void => {
  const rereadUser = useAtomRefresh(currentUserAtom)
  useRereadOnFocus(() => {
    rereadUser()
    rereadBooking?.()
  })
}

/** What a newcomer sees in the place of the app. */
export const OnboardingTakeover = (facts: TakeoverFacts) => {
  const humanLedOnboardingEnabled = useHumanLedOnboardingFlag()
  const flagsReady = useFlagsSettled()
  // Until the flags have settled, and with the flag off, the mode doesn't depend on the setup
  // path, so the booking isn't asked for.
  const readsBooking = flagsReady && humanLedOnboardingEnabled
  const { retry, setupPath } = useSetupPath(readsBooking)
  // The retry of a failed read also serves as the new read on focus.
  useProgressElsewhere(readsBooking ? retry : null)

  switch (onboardingTakeoverMode({ ...facts, humanLedOnboardingEnabled, flagsReady, setupPath })) {
    case "human-led":
      return <HumanLedOnboardingPage />
    case "ftux-wizard":
      return <OnboardingWizard />
    case "read-failed":
      return <SetupPathReadFailed onRetry={retry} />
    case "pending":
      return <OnboardingSpinner />
    case "routed-app":
      return null
  }
}
