import { createFileRoute } from "@tanstack/react-router"
import { validateSettingsSearch } from "../root/route-searches.ts"
import { SettingsRouteBody } from "../settings/settings-route-body.tsx"

const SettingsScreen = () => <SettingsRouteBody {...Route.useSearch()} />

export const Route = createFileRoute("/settings")({ validateSearch: validateSettingsSearch, component: SettingsScreen })
