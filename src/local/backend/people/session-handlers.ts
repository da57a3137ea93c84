/*
 * Serves the health check, the signed-in user, the start of the desktop sign-in and the session
 * events. Each group is built by serve from the backend's world or origins. The sign-in only
 * redirects to the identity service, which sends the browser back to the callback on the app's
 * origin.
 */
import { Effect } from "effect"
import { HttpServerResponse } from "effect/http"
import { DesktopAuthStartGroup } from "#web/api/account/desktop-auth-start-group.ts"
import { SessionEventsGroup } from "#web/api/account/session-events-group.ts"
import { UserAuthGroup } from "#web/api/account/user-auth-group.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { HealthGroup } from "#web/api/monitoring/health-group.ts"
import { serve } from "../serving.ts"

const health = serve(HealthGroup, () => ({
  healthCheck: () => Effect.succeed({ status: "ok", memory: "available", evalBypassEnabled: true }),
}))

const userAuth = serve(UserAuthGroup, ({ world }) => {
  // Remembers who has already reported, for as long as this group lives. It isn't part of the
  // world, so resetting a user's state doesn't clear it.
  const attributed = new Set<string>()
  return {
    getMe: () => world.people.caller,
    // The desktop app calls this after every sign-in, but only the first one can have created the account.
    reportDesktopSignupAttribution: () =>
      Effect.map(CurrentUser, ({ id }) => {
        // Has to be read before the id is added, or it would be false even for the first report. A
        // user's first call gives true and later ones give false.
        const recorded = !attributed.has(id)
        attributed.add(id)
        return { recorded }
      }),
  }
})

const desktopAuthStart = serve(DesktopAuthStartGroup, ({ appOrigin, identityOrigin }) => ({
  desktopLoginOptions: () => Effect.succeed({ providers: ["google", "microsoft"], microsoftConnection: "microsoft" }),
  desktopAuthStart: ({ query }) => {
    // The leading slash makes the path absolute, so it replaces any path that identityOrigin might
    // have.
    const target = new URL("/authorize", identityOrigin)
    target.search = new URLSearchParams({
      response_type: "code",
      redirect_uri: `${appOrigin}/auth/desktop/callback`,
      connection: query.provider,
      scope: "offline_access", // Otherwise the identity service would issue no refresh token.
      state: query.state,
      code_challenge: query.code_challenge,
      code_challenge_method: "S256",
    }).toString()
    return Effect.succeed(HttpServerResponse.redirect(target))
  },
}))

const sessionEvents = serve(SessionEventsGroup, ({ world }) => ({
  // The id comes from the authenticated user and not from the request, so the subscription is made
  // under the caller's own id.
  streamSessionEvents: () => Effect.flatMap(CurrentUser, ({ id }) => world.eventsTo(id, "session")),
}))

export const sessionHandlers = [health, userAuth, desktopAuthStart, sessionEvents]
