import { createFileRoute } from "@tanstack/react-router"
import { isProviderSlugShape } from "#contract/shell/navigation.ts"
import { SettingsRouteBody } from "../../../settings/settings-route-body.tsx"

const ConnectorSettingsScreen = () => {
  const { provider } = Route.useParams()
  return (
    <SettingsRouteBody
      tab="connectors"
      connector={isProviderSlugShape(provider) ? provider : undefined}
      closeTo="home"
    />
  )
}

export const Route = createFileRoute("/settings_/connectors/$provider")({ component: ConnectorSettingsScreen })
