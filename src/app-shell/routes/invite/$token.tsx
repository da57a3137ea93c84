import { createFileRoute } from "@tanstack/react-router"
import { UnavailableScreen } from "../../root/plain-screens.tsx"

export const Route = createFileRoute("/invite/$token")({ component: () => <UnavailableScreen title="Invitation" /> })
