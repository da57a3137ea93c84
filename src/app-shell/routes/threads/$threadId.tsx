import { createFileRoute } from "@tanstack/react-router"
import { ThreadPage } from "#web/screens/thread/thread-page.tsx"
import { validateThreadSearch } from "../../root/route-searches.ts"

const ThreadScreen = () => <ThreadPage threadId={Route.useParams().threadId} search={Route.useSearch()} />

export const Route = createFileRoute("/threads/$threadId")({
  validateSearch: validateThreadSearch,
  component: ThreadScreen,
})
