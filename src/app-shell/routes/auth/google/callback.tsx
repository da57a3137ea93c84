import { createFileRoute } from "@tanstack/react-router"
import { UnavailableScreen } from "../../../root/plain-screens.tsx"

export const Route = createFileRoute("/auth/google/callback")({
  component: () => <UnavailableScreen title="Connect Google Calendar" />,
})
