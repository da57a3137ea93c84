import { createFileRoute } from "@tanstack/react-router"
import { PlainPage } from "../../../plain/not-available.tsx"

export const Route = createFileRoute("/workspaces/$workspaceId/")({
  component: () => (
    <PlainPage title="Workspace" icon="ph:folder" purpose="The threads and documents of one workspace." />
  ),
})
