import { rootRouteId, useRouterState } from "@tanstack/react-router"
import { useEffect, useLayoutEffect } from "react"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { DesktopPageHosts, PageHeading } from "./hosts-on-demand.tsx"
import { useHubSpotTracking, useMarketingPageScripts } from "../marketing/use-marketing-scripts.ts"
import { usePageTitle } from "./page-title.ts"
import { isPanelPath, isPublicPath } from "./public-paths.ts"
import { RootFrameSwitch } from "./root-frame-switch.tsx"
import { ShellOnDemand } from "./shell-on-demand.tsx"

/**
 * The frame depends on the screen that is shown, not on the URL: the URL changes first, and until the code of the next
 * screen has loaded, the old screen would be in the wrong frame.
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
  usePageTitle()
  usePanelDocument(page.isPanel)
  useMarketingPageScripts()
  useHubSpotTracking()

  // Also after a sign-in, the shell's code loads in parallel with the status of the terms.
  const needsShell = !page.isPublic && !page.isPanel
  useEffect(() => {
    if (needsShell) logRejection(ShellOnDemand.preload(), "Loading the shell")
  }, [needsShell])

  return (
    <>
      <DesktopPageHosts isPanel={page.isPanel} />
      <PageHeading />
      <RootFrameSwitch {...page} isDesktopApp={isDesktopApp()} authenticatedShell={<ShellOnDemand />} />
    </>
  )
}
