import { createFileRoute } from "@tanstack/react-router"
import { PlainThreadPage } from "../../plain/plain-thread-page.tsx"
import { validateThreadSearch } from "../../root/route-searches.ts"

const ThreadScreen = () => <PlainThreadPage threadId={Route.useParams().threadId} />

export const Route = createFileRoute("/threads/$threadId")({
  validateSearch: validateThreadSearch,
  component: ThreadScreen,
})
