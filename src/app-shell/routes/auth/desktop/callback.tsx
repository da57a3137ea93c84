import { createFileRoute } from "@tanstack/react-router"
import { DesktopHandoffPage } from "../../../sign-in/callback/desktop-handoff-page.tsx"

export const Route = createFileRoute("/auth/desktop/callback")({ component: DesktopHandoffPage })
