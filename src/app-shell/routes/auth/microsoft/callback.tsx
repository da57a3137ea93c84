import { createFileRoute } from "@tanstack/react-router"
import { readCallbackParams } from "#web/base/oauth-callback.ts"
import { MicrosoftCallbackPage } from "#web/connectors/calendar/outlook/microsoft-callback-page.tsx"

const CallbackScreen = () => <MicrosoftCallbackPage search={Route.useSearch()} />

export const Route = createFileRoute("/auth/microsoft/callback")({
  validateSearch: readCallbackParams,
  component: CallbackScreen,
})
