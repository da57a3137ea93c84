import { Effect } from "effect"
import { GOOGLE_INTEGRATION_SCOPES, MICROSOFT_INTEGRATION_SCOPES } from "#web/api/calendar/calendar-integration.ts"
import type { CalendarProvider } from "#web/api/calendar/calendar-provider.ts"
import { GoogleOAuthGroup } from "#web/api/calendar/google-oauth-group.ts"
import { MicrosoftOAuthGroup } from "#web/api/calendar/microsoft-oauth-group.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { serve } from "../serving.ts"
import type { World } from "../world.ts"

const statusOf = Effect.fnUntraced(function* (world: World, provider: CalendarProvider, scopes: ReadonlyArray<string>) {
  const connected = world.calendar.providers.get((yield* CurrentUser).id) === provider
  return { connected, grantedScopes: connected ? scopes : [], needsReauth: false }
})

/** Which calendar a person has. The seed and the import after a sign-in connect them; no consent page does. */
export const connectionStatusHandlers = [
  serve(GoogleOAuthGroup, ({ world }) => ({
    getGoogleOAuthStatus: () => statusOf(world, "google-calendar", GOOGLE_INTEGRATION_SCOPES["google-calendar"]),
  })),
  serve(MicrosoftOAuthGroup, ({ world }) => ({
    getMicrosoftOAuthStatus: () =>
      Effect.map(
        statusOf(world, "microsoft-outlook", MICROSOFT_INTEGRATION_SCOPES["microsoft-calendar"]),
        (status) => ({
          ...status,
          accountEmail: null,
          approval: { state: "none", requestedAt: null, approvedAt: null } as const,
          attempt: null,
        }),
      ),
  })),
]
