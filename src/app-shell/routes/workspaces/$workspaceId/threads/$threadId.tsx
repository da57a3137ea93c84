import { createFileRoute } from "@tanstack/react-router"
import { WorkspaceThreadPage } from "#web/screens/thread/workspace-thread-page.tsx"
import { validateWorkspaceThreadSearch } from "../../../../root/route-searches.ts"

const ThreadScreen = () => <WorkspaceThreadPage {...Route.useParams()} search={Route.useSearch()} />

export const Route = createFileRoute("/workspaces/$workspaceId/threads/$threadId")({
  validateSearch: validateWorkspaceThreadSearch,
  component: ThreadScreen,
})
