import { createFileRoute } from "@tanstack/react-router"
import { readCallbackParams } from "#web/base/oauth-callback.ts"
import { DataSourceCallbackRoute } from "#web/connectors/data-sources/data-source-callback-page.tsx"

const CallbackScreen = () => (
  <DataSourceCallbackRoute provider={Route.useParams().provider} search={Route.useSearch()} />
)

export const Route = createFileRoute("/auth/data-sources/$provider/callback")({
  validateSearch: readCallbackParams,
  component: CallbackScreen,
})
