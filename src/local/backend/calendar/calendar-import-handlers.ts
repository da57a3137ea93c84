import { Effect } from "effect"
import { GOOGLE_INTEGRATION_SCOPES, MICROSOFT_INTEGRATION_SCOPES } from "#web/api/calendar/calendar-integration.ts"
import type { CalendarProvider } from "#web/api/calendar/calendar-provider.ts"
import { ConnectionFailed } from "#web/api/calendar/google-oauth-errors.ts"
import { GoogleOAuthGroup } from "#web/api/calendar/google-oauth-group.ts"
import { MicrosoftConnectionFailed } from "#web/api/calendar/microsoft-oauth-errors.ts"
import { MicrosoftOAuthGroup } from "#web/api/calendar/microsoft-oauth-group.ts"
import { serve } from "../serving.ts"
import type { World } from "../world.ts"
import { callerFreeFor, connectCalendar } from "./own-calendar.ts"

/** How the identity service's subject begins for those whose sign-in can have granted this calendar. */
const SUBJECT_PREFIX = { "google-calendar": "google-oauth2|", "microsoft-outlook": "waad|" } as const

const NO_GRANT = { message: "The sign-in left no grant for this calendar.", grantRejected: false }

const importGrant = Effect.fnUntraced(function* <E>(world: World, provider: CalendarProvider, noGrant: E) {
  const { id, providerUserId } = yield* callerFreeFor(world, provider)
  if (!providerUserId.startsWith(SUBJECT_PREFIX[provider])) return yield* Effect.fail(noGrant)
  connectCalendar(world, id, provider)
})

/** The web app calls these after a sign-in, for a person who has no calendar yet. */
export const calendarImportHandlers = [
  serve(GoogleOAuthGroup, ({ world }) => ({
    importGoogleOAuthFromAuth0: () =>
      Effect.as(importGrant(world, "google-calendar", new ConnectionFailed(NO_GRANT)), {
        grantedScopes: GOOGLE_INTEGRATION_SCOPES["google-calendar"],
      }),
  })),
  serve(MicrosoftOAuthGroup, ({ world }) => ({
    importMicrosoftOAuthFromAuth0: () =>
      Effect.as(importGrant(world, "microsoft-outlook", new MicrosoftConnectionFailed(NO_GRANT)), {
        grantedScopes: MICROSOFT_INTEGRATION_SCOPES["microsoft-calendar"],
        watch: "active" as const,
      }),
  })),
]
