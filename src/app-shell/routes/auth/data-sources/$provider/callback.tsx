import { createFileRoute } from "@tanstack/react-router"
import { UnavailableScreen } from "../../../../root/plain-screens.tsx"

export const Route = createFileRoute("/auth/data-sources/$provider/callback")({
  component: () => <UnavailableScreen title="Connect a data source" />,
})
