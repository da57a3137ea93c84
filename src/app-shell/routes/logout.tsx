import { createFileRoute } from "@tanstack/react-router"
import { SignInPage } from "../sign-in/login-router.tsx"

export const Route = createFileRoute("/logout")({ component: () => <SignInPage mode="login" /> })
