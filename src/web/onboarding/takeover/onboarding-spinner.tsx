/*
 * Centres a large labelled spinner in the room its flex parent leaves.
 */
import { Spinner } from "#design-system/status/spinner.tsx"

export const OnboardingSpinner = () => (
  <div className="grid flex-1 place-items-center">
    <Spinner size="lg" label="Loading your onboarding" />
  </div>
)
