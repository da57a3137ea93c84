import { useEffect, useState } from "react"
import { EmptyState } from "#design-system/status/empty-state.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import type { WorkspaceWire } from "#web/api/workspaces/workspace.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import { trackPanelToggled } from "#web/base/layout/frame-state.ts"
import { useIsMobileLayout } from "#web/base/layout/use-is-mobile-layout.ts"
import { useArtifactPanel } from "#web/library/artifacts/use-artifact-panel.ts"
import { useWorkspaceDetails } from "#web/threads/workspaces/workspace-details.ts"
import { useOccupiedReport } from "../thread/side/use-occupied-report.ts"
import { WorkspaceHeader, type WorkspaceHeaderProps } from "./workspace-header.tsx"
import { WorkspaceHome } from "./workspace-home.tsx"
import { WorkspaceRail } from "./workspace-rail.tsx"

const DraftRescue = optionalOnDemand(
  async () => (await import("#web/conversation/composer/draft-rescue.tsx")).DraftRescue,
)

interface OpenWorkspaceProps extends Pick<WorkspaceHeaderProps, "onDeleting"> {
  readonly workspace: WorkspaceWire
}

const OpenWorkspace = ({ workspace, onDeleting }: OpenWorkspaceProps) => {
  const { id: workspaceId, name } = workspace
  const [isRailOpen, setRailOpen] = useState(false)
  const panel = useArtifactPanel()
  const isMobile = useIsMobileLayout()
  useOccupiedReport(false, isRailOpen || panel.isOpen)
  useEffect(() => getAnalytics().trackEvent("workspace.viewed", { workspaceId }), [workspaceId])

  const toggleRail = () => {
    panel.close()
    setRailOpen(!isRailOpen)
    trackPanelToggled(!isRailOpen)
  }
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <WorkspaceHeader
        workspace={workspace}
        onDeleting={onDeleting}
        isRailOpen={isRailOpen}
        onToggleRail={toggleRail}
      />
      <div className="relative flex min-h-0 flex-1">
        {/* The rail lies over it on a phone. */}
        <div
          data-page-scroller
          inert={isMobile && (isRailOpen || panel.isOpen)}
          className="min-w-0 flex-1 overflow-y-auto px-5 pt-8 pb-4 md:px-10 md:pt-14 md:pb-6"
        >
          <WorkspaceHome workspaceId={workspaceId} workspaceName={name} />
        </div>
        <WorkspaceRail workspaceId={workspaceId} isOpen={isRailOpen} onClose={toggleRail} panel={panel} />
      </div>
    </div>
  )
}

/** Mount it anew for another workspace. */
export const WorkspacePage = ({ workspaceId }: { readonly workspaceId: string }) => {
  const { error, isNotFound, sources, workspace } = useWorkspaceDetails(workspaceId)
  // A workspace that the user deletes here is gone a moment before its page is left.
  const [deletedHere, setDeletedHere] = useState<WorkspaceWire | null>(null)
  const shown = sources && (workspace ?? deletedHere)
  if (shown)
    return <OpenWorkspace workspace={shown} onDeleting={(isDeleting) => setDeletedHere(isDeleting ? shown : null)} />
  if (!error) return <Spinner label="Loading the workspace" className="m-auto" />
  return (
    <>
      <EmptyState
        role="alert"
        icon="ph:warning-circle"
        title={<h1>Unable to load workspace. Please try again.</h1>}
        className="m-auto"
      />
      {isNotFound && <DraftRescue />}
    </>
  )
}
