import { createFileRoute } from "@tanstack/react-router"
import { UnavailableScreen } from "../../../../root/plain-screens.tsx"

export const Route = createFileRoute("/auth/data-sources/onedrive/approval-error")({
  component: () => <UnavailableScreen title="Organization approval" />,
})
