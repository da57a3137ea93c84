import { createFileRoute } from "@tanstack/react-router"
import { UnavailableScreen } from "../../../root/plain-screens.tsx"

export const Route = createFileRoute("/auth/chat/callback")({
  component: () => <UnavailableScreen title="Connect your chat" />,
})
