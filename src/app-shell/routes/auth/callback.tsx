import { createFileRoute } from "@tanstack/react-router"
import { AuthCallbackPage } from "../../sign-in/callback/auth-callback-page.tsx"

export const Route = createFileRoute("/auth/callback")({ component: AuthCallbackPage })
