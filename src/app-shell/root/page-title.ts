import { rootRouteId, useRouterState } from "@tanstack/react-router"
import { useEffect } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { FileRouteTypes } from "../route-tree.gen.ts"

/**
 * A title names the kind of page, never its content: it stands in the title bar and the taskbar while the user shares
 * their screen, and the support messenger reports it.
 */
const TITLES: Readonly<Record<FileRouteTypes["id"], string>> = {
  [rootRouteId]: "Page not found",
  "/": "Welcome",
  "/artifacts/": "Artifacts",
  "/artifacts/$entryRef": "Artifact",
  "/auth/callback": "Sign in",
  "/auth/chat/callback": "Connection",
  "/auth/data-sources/$provider/callback": "Connection",
  "/auth/data-sources/onedrive/approval-error": "Approval",
  "/auth/data-sources/onedrive/approval-success": "Approval",
  "/auth/data-sources/outlook/approval-error": "Approval",
  "/auth/data-sources/outlook/approval-success": "Approval",
  "/auth/data-sources/teams/approval-error": "Approval",
  "/auth/data-sources/teams/approval-success": "Approval",
  "/auth/desktop/callback": "Sign in",
  "/auth/google/callback": "Connection",
  "/auth/microsoft/callback": "Connection",
  "/automations/": "Automations",
  "/automations/$automationId": "Automation",
  "/automations/$automationId_/runs/$runId": "Automation run",
  "/customize": "Customize",
  "/customize_/skills/$skillId": "Skill",
  "/home": "Home",
  "/invite/": "Invitation",
  "/invite/$token": "Invitation",
  "/login": "Sign in",
  "/logout": "Sign in",
  "/newthread": "New thread",
  "/onboarding/discover": "Your team",
  "/panel/$threadId": "Call",
  "/settings": "Settings",
  "/settings_/connectors/$provider": "Settings",
  "/share/": "Artifact",
  "/share/$token": "Artifact",
  "/signup": "Sign up",
  "/terms": "Terms",
  "/threads/": "Threads",
  "/threads/$threadId": "Thread",
  "/workspaces/": "Workspaces",
  "/workspaces/$workspaceId": "Workspace",
  "/workspaces/$workspaceId/": "Workspace",
  "/workspaces/$workspaceId/threads/$threadId": "Thread",
}

export const usePageTitle = (): void => {
  const title = useRouterState({
    select: ({ matches }) => {
      // The beginning of an unknown path may match a route: "/home/nowhere".
      const shown = matches.find((match) => match._notFound) ?? matches.at(-1)
      return TITLES[shown?.routeId ?? rootRouteId]
    },
  })
  useEffect(() => {
    document.title = `${title} – ${PRODUCT_NAME}`
  }, [title])
}
