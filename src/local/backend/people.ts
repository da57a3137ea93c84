/*
 * Serves the health check, the signed-in user's record, the start of the desktop sign-in and the
 * stream of session events. The groups that need the world or the origins take them from Backend
 * once, while the group is built. Handlers that concern the caller read CurrentUser on each
 * request instead. PeopleLive merges the four groups into the one layer that is exported.
 */
import { Effect, Layer, Stream } from "effect"
import { HttpServerResponse } from "effect/http"
import { HttpApiBuilder } from "effect/http-api"
import { CurrentUser } from "#web/api/authorization.ts"
import { OrvoApi } from "./api.ts"
import { Backend } from "./services.ts"

const health = HttpApiBuilder.group(OrvoApi, "health", (handlers) =>
  handlers.handle("healthCheck", () =>
    Effect.succeed({ status: "ok" as const, memory: "available" as const, evalBypassEnabled: true as const }),
  ),
)

const userAuth = HttpApiBuilder.group(
  OrvoApi,
  "userAuth",
  Effect.fn(function* (handlers) {
    const { world } = yield* Backend
    // Relies on CurrentUser naming a person in the map, as the assertion checks nothing at run
    // time.
    return handlers.handle("getMe", () => Effect.map(CurrentUser, ({ id }) => world.people.get(id)!))
  }),
)

const desktopAuthStart = HttpApiBuilder.group(
  OrvoApi,
  "desktopAuthStart",
  Effect.fn(function* (handlers) {
    const { appOrigin, identityOrigin } = yield* Backend
    return handlers
      .handle("desktopLoginOptions", () => Effect.succeed({ providers: ["google", "microsoft"] }))
      .handleRaw("desktopAuthStart", ({ query }) => {
        // The state and the code challenge are passed on as received. With S256 the challenge is a
        // hash of a verifier that stays with whoever started the sign-in and is needed later to
        // redeem the code.
        const target = new URL("/authorize", identityOrigin)
        target.search = new URLSearchParams({
          response_type: "code",
          redirect_uri: `${appOrigin}/auth/desktop/callback`,
          connection: query.provider,
          state: query.state,
          code_challenge: query.code_challenge,
          code_challenge_method: "S256",
        }).toString()
        return Effect.succeed(HttpServerResponse.redirect(target))
      })
  }),
)

const sessionEvents = HttpApiBuilder.group(
  OrvoApi,
  "sessionEvents",
  Effect.fn(function* (handlers) {
    const { world } = yield* Backend
    return handlers.handle("streamSessionEvents", () =>
      Effect.map(CurrentUser, ({ id }) => world.eventsTo(id, "session") satisfies Stream.Stream<unknown>),
    )
  }),
)

export const PeopleLive = Layer.mergeAll(health, userAuth, desktopAuthStart, sessionEvents)
