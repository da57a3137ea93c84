import { Spinner } from "#design-system/status/spinner.tsx"

export const WaitingScreen = ({ label }: { readonly label: string }) => (
  <div className="grid h-dvh place-items-center">
    <Spinner size="lg" label={label} />
  </div>
)
