import { createFileRoute } from "@tanstack/react-router"
import { PlainThreadPage } from "../../../../plain/plain-thread-page.tsx"
import { validateWorkspaceThreadSearch } from "../../../../root/route-searches.ts"

const ThreadScreen = () => <PlainThreadPage threadId={Route.useParams().threadId} />

export const Route = createFileRoute("/workspaces/$workspaceId/threads/$threadId")({
  validateSearch: validateWorkspaceThreadSearch,
  component: ThreadScreen,
})
