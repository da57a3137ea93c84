import { createFileRoute } from "@tanstack/react-router"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { HomePage } from "#web/screens/home/home-page.tsx"
import { WebHomePage } from "#web/screens/home/web-home-page.tsx"
import { validateHomeSearch } from "../root/route-searches.ts"

const HomeScreen = () => {
  const { welcome } = Route.useSearch()
  return isDesktopApp() ? <HomePage /> : <WebHomePage isWelcome={welcome === "1"} />
}

export const Route = createFileRoute("/home")({
  validateSearch: validateHomeSearch,
  component: HomeScreen,
})
