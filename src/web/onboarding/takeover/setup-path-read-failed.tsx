import { Button } from "#design-system/controls/button.tsx"

/** Nothing of the onboarding can be shown, so this stands alone in the window. */
export const SetupPathReadFailed = ({ onRetry }: { readonly onRetry: () => void }) => (
  <div className="m-auto flex max-w-md flex-col items-center gap-6 px-6 py-10 text-center">
    <p role="alert" className="type-body text-balance">
      We couldn’t load your onboarding. Your booking is safe if you have one.
    </p>
    <Button variant="secondary" onClick={onRetry}>
      Try again
    </Button>
  </div>
)
