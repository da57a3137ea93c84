import { useEffect, useEffectEvent } from "react"
import { profileNameAtom } from "#web/account/auth-actions.ts"
import { useCurrentUser } from "#web/account/current-user.ts"
import { userDisplayName } from "#web/account/user-display-name.ts"
import { useUserProfile } from "#web/account/user-profile.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import { useDesktopSettings } from "#web/desktop/settings/use-desktop-settings.ts"
import { OnboardingPermissionsStep } from "./permissions/onboarding-permissions-step.tsx"
import { OnboardingPracticeCallStep } from "./practice/onboarding-practice-call-step.tsx"
import { practiceCallSource } from "./practice/practice-call-source.ts"
import { PracticeRecap } from "./practice-recap.tsx"
import { useOnboardingCompletion } from "./use-onboarding-completion.ts"
import { useOnboardingReports } from "./use-onboarding-reports.ts"
import { type OnboardingStep, useOnboardingSteps } from "./use-onboarding-steps.ts"
import { WalkthroughLanding } from "./walkthrough-landing.tsx"

const NEW_USER_SETTINGS = { recordingMode: "notetaker", adHocBehavior: "ask_every_time" } as const

const useDefaultSettings = (isWanted: boolean): void => {
  const { updateSettings } = useDesktopSettings()
  // A failure holds nothing up: the settings dialog offers the same choices.
  const write = useEffectEvent(() => void updateSettings(NEW_USER_SETTINGS))
  useEffect(() => {
    if (isWanted) write()
  }, [isWanted])
}

/** The desktop app's sign-in tells no name, but the user's profile has one. */
const useUserName = (): string => {
  const { data: profileName } = useQuery(profileNameAtom)
  const { profile } = useUserProfile()
  const user = useCurrentUser()
  return profileName?.trim() || userDisplayName({ name: profile?.displayName, email: user?.email })
}

export interface DesktopOnboardingProps {
  readonly onComplete: (gettingStartedThreadId: string | null) => void
  readonly initialStep: OnboardingStep
  /** For a user who is past onboarding and has lost a permission since. */
  readonly permissionsOnly?: boolean | undefined
}

export const DesktopOnboarding = ({ initialStep, onComplete, permissionsOnly = false }: DesktopOnboardingProps) => {
  const { goNext, goTo, step } = useOnboardingSteps(initialStep)
  const completion = useOnboardingCompletion(useOnboardingReports(step, permissionsOnly), onComplete)
  const userName = useUserName()
  useDefaultSettings(!permissionsOnly)
  // After a reload in the middle of the practice call, the microphone is still open.
  useEffect(() => void practiceCallSource().stop(), [])

  const finishStep = () => {
    getAnalytics().trackEvent(DESKTOP_EVENTS.OnboardingStepCompleted, { step })
    if (permissionsOnly) onComplete(null)
    else goNext()
  }

  switch (step) {
    case "permissions":
      return <OnboardingPermissionsStep onContinue={finishStep} />
    case "walkthroughLanding":
      return <WalkthroughLanding onContinue={finishStep} />
    case "practiceCall":
      return (
        <OnboardingPracticeCallStep
          userName={userName}
          userFirstName={userName.replace(/ .*/s, "")}
          onContinue={finishStep}
        />
      )
    case "recap":
      return (
        <PracticeRecap
          onContinue={completion.complete}
          onBack={() => !completion.hasStarted() && goTo("practiceCall")}
        />
      )
  }
}
