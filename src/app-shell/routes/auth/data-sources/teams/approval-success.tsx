import { createFileRoute } from "@tanstack/react-router"
import { UnavailableScreen } from "../../../../root/plain-screens.tsx"

export const Route = createFileRoute("/auth/data-sources/teams/approval-success")({
  component: () => <UnavailableScreen title="Organization approval" />,
})
