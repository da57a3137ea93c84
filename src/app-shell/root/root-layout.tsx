import { rootRouteId, useRouterState } from "@tanstack/react-router"
import { lazy, Suspense, useEffect, useLayoutEffect } from "react"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { DesktopPageHosts } from "../desktop/hosts-on-demand.tsx"
import { useHubSpotTracking, useMarketingPageScripts } from "../marketing/use-marketing-scripts.ts"
import { isPublicPath } from "./public-paths.ts"
import { RootFrameSwitch } from "./root-frame-switch.tsx"
import { WaitingScreen } from "./waiting-screen.tsx"

// The pages before sign-in don't carry the shell's code.
const loadShell = () => import("./authenticated-shell.tsx")
const AuthenticatedShell = lazy(async () => ({ default: (await loadShell()).AuthenticatedShell }))

/**
 * The frame follows the screen that is shown, not the address: that changes first, and until the next screen's code
 * has come the old screen would stand in a frame that isn't its own.
 */
const useShownPage = () =>
  useRouterState({
    structuralSharing: true,
    select: ({ location, matches }) => {
      const match = matches.at(-1)
      const { pathname, search } = match && match.routeId !== rootRouteId ? match : location
      return {
        isPublic: isPublicPath(pathname, search),
        isTerms: pathname === "/terms",
        isPanel: pathname.startsWith("/panel/"),
      }
    },
  })

const usePanelDocument = (isPanel: boolean): void =>
  useLayoutEffect(() => {
    if (!isPanel) return
    document.documentElement.classList.add("panel-document")
    return () => document.documentElement.classList.remove("panel-document")
  }, [isPanel])

export const RootLayout = () => {
  const page = useShownPage()
  usePanelDocument(page.isPanel)
  useMarketingPageScripts()
  useHubSpotTracking()

  // Fetched beside the user and the terms, not after them.
  const needsShell = !page.isPublic && !page.isPanel
  useEffect(() => {
    if (needsShell) logRejection(loadShell(), "Loading the shell")
  }, [needsShell])

  return (
    <>
      <DesktopPageHosts isPanel={page.isPanel} />
      <RootFrameSwitch
        {...page}
        isDesktopApp={isDesktopApp()}
        authenticatedShell={
          <Suspense fallback={<WaitingScreen label="Loading" />}>
            <AuthenticatedShell />
          </Suspense>
        }
      />
    </>
  )
}
