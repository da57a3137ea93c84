import { createFileRoute } from "@tanstack/react-router"
import { ThreadsPage } from "#web/screens/lists/threads-page.tsx"
import { validatePageSearch } from "../../root/route-searches.ts"

const ThreadsScreen = () => <ThreadsPage page={Route.useSearch().page ?? 1} />

export const Route = createFileRoute("/threads/")({
  validateSearch: validatePageSearch,
  component: ThreadsScreen,
})
