import { createFileRoute } from "@tanstack/react-router"
import { PlainPage } from "../../plain/not-available.tsx"
import { validateDiscoverSearch } from "../../root/route-searches.ts"

export const Route = createFileRoute("/onboarding/discover")({
  validateSearch: validateDiscoverSearch,
  component: () => (
    <PlainPage title="Find your team" icon="ph:users" purpose="The teams of your company that you can ask to join." />
  ),
})
