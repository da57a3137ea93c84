import { rootRouteId, useRouterState } from "@tanstack/react-router"
import { useEffect, useLayoutEffect } from "react"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { DesktopPageHosts } from "./hosts-on-demand.tsx"
import { useHubSpotTracking, useMarketingPageScripts } from "../marketing/use-marketing-scripts.ts"
import { isPanelPath, isPublicPath } from "./public-paths.ts"
import { RootFrameSwitch } from "./root-frame-switch.tsx"
import { ShellOnDemand } from "./shell-on-demand.tsx"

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
        isPanel: isPanelPath(pathname),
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

  // After a sign-in too, it is fetched beside the terms and not after them.
  const needsShell = !page.isPublic && !page.isPanel
  useEffect(() => {
    if (needsShell) logRejection(ShellOnDemand.preload(), "Loading the shell")
  }, [needsShell])

  return (
    <>
      <DesktopPageHosts isPanel={page.isPanel} />
      <RootFrameSwitch {...page} isDesktopApp={isDesktopApp()} authenticatedShell={<ShellOnDemand />} />
    </>
  )
}
