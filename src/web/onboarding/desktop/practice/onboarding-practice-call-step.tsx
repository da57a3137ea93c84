import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import { type PracticeCallSource, practiceCallSource } from "./practice-call-source.ts"
import { type PracticeOutcome, PracticeCallScreen } from "./practice-call-screen.tsx"
import { usePracticeCapture } from "./use-practice-capture.ts"

interface Props {
  readonly onContinue: () => void
  readonly userName: string
  readonly userFirstName: string
  readonly sourceOverride?: PracticeCallSource | undefined
}

export const OnboardingPracticeCallStep = ({ onContinue, sourceOverride, ...names }: Props) => {
  const call = usePracticeCapture(sourceOverride ?? practiceCallSource())
  const finish = (outcome: PracticeOutcome) => {
    if (outcome === "skipped") getAnalytics().trackEvent(DESKTOP_EVENTS.OnboardingPracticeCallSkipped)
    onContinue()
  }
  return <PracticeCallScreen {...names} call={call} onReady={call.start} onEnded={finish} />
}
