import { createFileRoute } from "@tanstack/react-router"
import { UnavailableScreen } from "../../root/plain-screens.tsx"

export const Route = createFileRoute("/share/")({ component: () => <UnavailableScreen title="Shared with you" /> })
