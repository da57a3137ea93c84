import { createFileRoute } from "@tanstack/react-router"
import { readCallbackParams } from "#web/base/oauth-callback.ts"
import { ChatCallbackPage } from "#web/connectors/chat/install/chat-callback-page.tsx"

const CallbackScreen = () => <ChatCallbackPage search={Route.useSearch()} />

export const Route = createFileRoute("/auth/chat/callback")({
  validateSearch: readCallbackParams,
  component: CallbackScreen,
})
