import { createFileRoute } from "@tanstack/react-router"
import { PlainPage } from "../../plain/not-available.tsx"
import { validatePageSearch } from "../../root/route-searches.ts"

export const Route = createFileRoute("/threads/")({
  validateSearch: validatePageSearch,
  component: () => (
    <PlainPage
      title="Threads"
      icon="ph:chats"
      purpose="All your threads, with a search. The latest ones are in the sidebar."
    />
  ),
})
