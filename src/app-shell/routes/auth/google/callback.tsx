import { createFileRoute } from "@tanstack/react-router"
import { readCallbackParams } from "#web/base/oauth-callback.ts"
import { GoogleCallbackPage } from "#web/connectors/calendar/google/google-callback-page.tsx"

const CallbackScreen = () => <GoogleCallbackPage search={Route.useSearch()} />

export const Route = createFileRoute("/auth/google/callback")({
  validateSearch: readCallbackParams,
  component: CallbackScreen,
})
