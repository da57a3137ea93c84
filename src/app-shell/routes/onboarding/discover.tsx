import { createFileRoute } from "@tanstack/react-router"
import { TeamDiscoveryPage } from "#web/team/discovery/team-discovery-page.tsx"
import { validateDiscoverSearch } from "../../root/route-searches.ts"

const DiscoveryScreen = () => {
  const { thread, welcome } = Route.useSearch()
  return (
    <TeamDiscoveryPage
      landing={
        thread ? { to: "/threads/$threadId", params: { threadId: thread } } : { to: "/home", search: { welcome } }
      }
    />
  )
}

export const Route = createFileRoute("/onboarding/discover")({
  validateSearch: validateDiscoverSearch,
  component: DiscoveryScreen,
})
