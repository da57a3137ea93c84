import { createRootRoute } from "@tanstack/react-router"
import { NotFoundScreen } from "../root/plain-screens.tsx"
import { RootLayout } from "../root/root-layout.tsx"

export const Route = createRootRoute({ component: RootLayout, notFoundComponent: NotFoundScreen })
