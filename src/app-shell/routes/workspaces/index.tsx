/*
 * Registers the workspaces list route, whose page number comes from the validated search and falls
 * back to 1 when absent.
 */
import { createFileRoute } from "@tanstack/react-router"
import { WorkspacesPage } from "#web/screens/lists/workspaces-page.tsx"
import { validatePageSearch } from "../../root/route-searches.ts"

const WorkspacesScreen = () => <WorkspacesPage page={Route.useSearch().page ?? 1} />

export const Route = createFileRoute("/workspaces/")({
  validateSearch: validatePageSearch,
  component: WorkspacesScreen,
})
