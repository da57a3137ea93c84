import { createFileRoute } from "@tanstack/react-router"
import { NewThreadPage } from "#web/conversation/new-thread/new-thread-page.tsx"
import { validateNewThreadSearch } from "../root/route-searches.ts"

const NewThreadScreen = () => <NewThreadPage {...Route.useSearch()} />

export const Route = createFileRoute("/newthread")({
  validateSearch: validateNewThreadSearch,
  component: NewThreadScreen,
})
