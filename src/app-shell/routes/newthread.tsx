import { createFileRoute } from "@tanstack/react-router"
import { PlainPage } from "../plain/not-available.tsx"
import { validateNewThreadSearch } from "../root/route-searches.ts"

export const Route = createFileRoute("/newthread")({
  validateSearch: validateNewThreadSearch,
  component: () => (
    <PlainPage title="New thread" icon="ph:chat-circle" purpose="The first message of a new conversation." />
  ),
})
