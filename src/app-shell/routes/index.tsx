import { createFileRoute } from "@tanstack/react-router"
import { LandingRedirect } from "../sign-in/landing-redirect.tsx"

export const Route = createFileRoute("/")({ component: LandingRedirect })
