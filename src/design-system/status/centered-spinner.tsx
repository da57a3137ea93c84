import { Spinner } from "./spinner.tsx"

/** Invisible at first, so that no spinner flashes when loading is quick. */
export const CenteredSpinner = () => (
  <div className="flex h-full min-h-40 animate-skeleton items-center justify-center">
    <Spinner label="Loading" />
  </div>
)
