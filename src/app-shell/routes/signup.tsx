import { createFileRoute } from "@tanstack/react-router"
import { LoginRouter } from "../sign-in/login-router.tsx"

export const Route = createFileRoute("/signup")({ component: () => <LoginRouter mode="signup" /> })
