import { createFileRoute } from "@tanstack/react-router"
import { UnavailableScreen } from "../../../root/plain-screens.tsx"

export const Route = createFileRoute("/auth/microsoft/callback")({
  component: () => <UnavailableScreen title="Connect Outlook Calendar" />,
})
