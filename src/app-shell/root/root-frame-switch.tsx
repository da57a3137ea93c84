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

/**
 * Starts this request together with the one for the user, so that the terms gate doesn't have to wait for it
 * afterwards.
 */
const TermsStatusPrefetch = () => {
  useAtomMount(termsStatusAtom)
  return null
}

/** The panel's window is transparent, so everything shown in it needs its own background. */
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
      // The window may reach the bottom edge of the screen, and the panel keeps a distance from it.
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
