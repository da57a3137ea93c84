import { Spinner } from "./spinner.tsx"

/** Unseen at first: what loads quickly shows no spinner at all. */
export const CenteredSpinner = () => (
  <div className="flex h-full min-h-40 animate-skeleton items-center justify-center">
    <Spinner label="Loading" />
  </div>
)
