import { createFileRoute } from "@tanstack/react-router"
import { WorkspacePage } from "#web/screens/workspace/workspace-page.tsx"

const WorkspaceScreen = () => {
  const { workspaceId } = Route.useParams()
  return <WorkspacePage key={workspaceId} workspaceId={workspaceId} />
}

export const Route = createFileRoute("/workspaces/$workspaceId/")({ component: WorkspaceScreen })
