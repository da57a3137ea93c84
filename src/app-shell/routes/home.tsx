import { createFileRoute } from "@tanstack/react-router"
import { PlainPage } from "../plain/not-available.tsx"
import { validateHomeSearch } from "../root/route-searches.ts"

export const Route = createFileRoute("/home")({
  validateSearch: validateHomeSearch,
  component: () => (
    <PlainPage title="Home" icon="ph:house" purpose="Your upcoming meetings, and the place to start a conversation." />
  ),
})
