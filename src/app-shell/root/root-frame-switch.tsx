import { useAtomMount, useAtomValue } from "@effect/atom-react"
import { Outlet } from "@tanstack/react-router"
import type { ReactNode } from "react"
import { hasNoUserAtom } from "#web/account/current-user.ts"
import { termsStatusAtom } from "#web/account/terms-status.ts"
import { FeatureFlagProvider } from "../flags/feature-flag-provider.tsx"
import { RequireAuth } from "../sign-in/require-auth.tsx"

interface Props {
  readonly isPublic: boolean
  readonly isPanel: boolean
  readonly isTerms: boolean
  readonly isDesktopApp: boolean
  readonly authenticatedShell: ReactNode
}

/** Starts the read beside the user's, so that the gate finds its answer on the way. */
const TermsStatusPrefetch = () => {
  useAtomMount(termsStatusAtom)
  return null
}

/** The panel's window is see-through: whatever it shows brings its own ground. */
const inPanelChrome = (content: ReactNode) => (
  <div className="h-full overflow-hidden rounded-large border border-border-strong bg-background *:h-full">
    {content}
  </div>
)

export const RootFrameSwitch = ({ isPublic, isPanel, isTerms, isDesktopApp, authenticatedShell }: Props) => {
  const isSignedOut = useAtomValue(hasNoUserAtom)
  if (isPublic) return <Outlet />
  if (isPanel) {
    return (
      // The window may reach down to the screen's edge, and the panel stays clear of that.
      <div className="h-dvh pb-2">
        <RequireAuth fallbackWrapper={inPanelChrome}>
          <FeatureFlagProvider>
            <Outlet />
          </FeatureFlagProvider>
        </RequireAuth>
      </div>
    )
  }
  if (isDesktopApp && !isTerms) return <RequireAuth>{authenticatedShell}</RequireAuth>
  return (
    <>
      {!isSignedOut && <TermsStatusPrefetch />}
      <RequireAuth>{isTerms ? <Outlet /> : authenticatedShell}</RequireAuth>
    </>
  )
}
