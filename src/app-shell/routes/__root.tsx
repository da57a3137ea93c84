import { createRootRoute, redirect } from "@tanstack/react-router"
import { takeHeldCallback } from "../root/held-callback.ts"
import { NotFoundScreen } from "../root/not-found-screen.tsx"
import { RootLayout } from "../root/root-layout.tsx"

export const Route = createRootRoute({
  beforeLoad: ({ location }) => {
    const href = takeHeldCallback(location)
    if (href) throw redirect({ href, replace: true })
  },
  component: RootLayout,
  notFoundComponent: NotFoundScreen,
})
