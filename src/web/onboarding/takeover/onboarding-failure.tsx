import type { ReactNode } from "react"
import { Button } from "#design-system/controls/button.tsx"

interface Props {
  readonly onRetry: () => void
  readonly children: ReactNode
}

/** Nothing of the onboarding can be shown, so this stands alone in the window. */
export const OnboardingFailure = ({ children, onRetry }: Props) => (
  <div className="m-auto flex max-w-md flex-col items-center gap-6 px-6 py-10 text-center">
    <p role="alert" className="type-body text-balance">
      {children}
    </p>
    <Button variant="secondary" onClick={onRetry}>
      Try again
    </Button>
  </div>
)
