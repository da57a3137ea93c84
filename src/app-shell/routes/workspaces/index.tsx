import { createFileRoute } from "@tanstack/react-router"
import { PlainPage } from "../../plain/not-available.tsx"
import { validatePageSearch } from "../../root/route-searches.ts"

export const Route = createFileRoute("/workspaces/")({
  validateSearch: validatePageSearch,
  component: () => (
    <PlainPage
      title="Workspaces"
      icon="ph:folder"
      purpose="Workspaces keep related threads and their documents together."
    />
  ),
})
