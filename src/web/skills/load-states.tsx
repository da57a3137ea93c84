import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"

export const CentredSpinner = ({ label }: { readonly label: string }) => (
  <div className="flex justify-center py-14">
    <Spinner label={label} />
  </div>
)

export const SkillsLoadFailed = ({ onRetry }: { readonly onRetry: () => void }) => (
  <FailureNotice onRetry={onRetry}>Couldn't load your skills.</FailureNotice>
)
