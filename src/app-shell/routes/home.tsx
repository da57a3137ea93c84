import { createFileRoute } from "@tanstack/react-router"
import { UnavailableScreen } from "../root/plain-screens.tsx"

export const Route = createFileRoute("/home")({ component: () => <UnavailableScreen title="Home" /> })
