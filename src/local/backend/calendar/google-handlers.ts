import { Effect } from "effect"
import { GOOGLE_INTEGRATION_SCOPES } from "#web/api/calendar/calendar-integration.ts"
import { ConnectionFailed, NotConnected } from "#web/api/calendar/google-oauth-errors.ts"
import { GoogleOAuthGroup } from "#web/api/calendar/google-oauth-group.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { serve } from "../serving.ts"
import { calendarRoundTrip } from "./calendar-round-trip.ts"
import { callerFreeFor, connectCalendar, disconnectCaller } from "./own-calendar.ts"

const GOOGLE = "google-calendar"
const SCOPES = GOOGLE_INTEGRATION_SCOPES[GOOGLE]

export const googleHandlers = serve(GoogleOAuthGroup, (backend) => {
  const { world } = backend
  const { googleFlows, providers } = world.calendar
  return {
    getGoogleOAuthStatus: () =>
      Effect.map(CurrentUser, ({ id }) => {
        const connected = providers.get(id) === GOOGLE
        return { connected, grantedScopes: connected ? SCOPES : [], needsReauth: false }
      }),

    initiateGoogleOAuth: Effect.fnUntraced(function* ({ payload: { codeChallenge, integration, origin } }) {
      const { id: userId } = yield* callerFreeFor(world, GOOGLE)
      if (integration.name !== GOOGLE) {
        return yield* new ConnectionFailed({ message: "Unknown integration.", grantRejected: false })
      }
      const { authUrlFor, redirectUri } = calendarRoundTrip(backend, origin, "google")
      const state = googleFlows.begin({ userId, codeChallenge, redirectUri }, origin)
      return { authUrl: authUrlFor(state), state }
    }),

    completeGoogleOAuth: Effect.fnUntraced(function* ({ payload }) {
      const { id } = yield* callerFreeFor(world, GOOGLE)
      if (!googleFlows.redeem(id, payload)) {
        return yield* new ConnectionFailed({
          message: "Google refused the sign-in. Please try again.",
          grantRejected: true,
        })
      }
      connectCalendar(world, id, GOOGLE)
      return { grantedScopes: SCOPES }
    }),

    disconnectGoogleOAuth: () =>
      disconnectCaller(world, GOOGLE, new NotConnected({ message: "Google Calendar isn't connected." })),
  }
})
