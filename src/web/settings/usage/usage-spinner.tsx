import { Spinner } from "#design-system/status/spinner.tsx"

export const UsageSpinner = () => <Spinner label="Loading usage data..." className="m-auto" />
