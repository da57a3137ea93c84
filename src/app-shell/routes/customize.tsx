import { createFileRoute } from "@tanstack/react-router"
import { PlainPage } from "../plain/not-available.tsx"
import { validateCustomizeSearch } from "../root/route-searches.ts"

export const Route = createFileRoute("/customize")({
  validateSearch: validateCustomizeSearch,
  component: () => (
    <PlainPage title="Customize" icon="ph:toolbox" purpose="Skills, connectors, assistants and personality." />
  ),
})
