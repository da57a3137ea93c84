import { createFileRoute } from "@tanstack/react-router"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import { WebHomePage } from "#web/screens/home/web-home-page.tsx"
import { validateHomeSearch } from "../root/route-searches.ts"

/** Only the desktop app loads this page, from its local files. */
const DesktopHomePage = componentOnDemand(async () => (await import("#web/screens/home/home-page.tsx")).HomePage)

const HomeScreen = () => {
  const { welcome } = Route.useSearch()
  return isDesktopApp() ? <DesktopHomePage /> : <WebHomePage isWelcome={welcome === "1"} />
}

export const Route = createFileRoute("/home")({
  validateSearch: validateHomeSearch,
  component: HomeScreen,
})
