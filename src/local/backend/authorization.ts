import { Context, Effect, Layer, Redacted } from "effect"
import { HttpServerRequest } from "effect/http"
import { UserId } from "#contract/common/identifiers.ts"
import {
  Authorization,
  CurrentUser,
  ReinstatementAuthorization,
  Unauthorized,
  UpgradeRequired,
} from "#web/api/common/authorization.ts"
import { Backend } from "./services.ts"

const refused = new Unauthorized({ message: "Sign in again." })

const isBelow = (version: string, minimum: string) => version.localeCompare(minimum, "en", { numeric: true }) < 0

export const AuthorizationLive = Layer.effectContext(
  Effect.gen(function* () {
    const { appOrigin, testSecret, tokens, world } = yield* Backend
    const userIdOf = (bearer: string): string | undefined => {
      const [kind, userId, secret] = bearer.split(":")
      if (kind === "eval-bypass") return secret === testSecret ? userId : undefined
      const claims = tokens.read(bearer)
      return claims?.use === "access" ? claims.sub : undefined
    }
    /** A browser names no desktop version, and is never too old. */
    const checkVersion = Effect.gen(function* () {
      const version = (yield* HttpServerRequest.HttpServerRequest).headers["x-orvo-desktop-version"]
      const minimumVersion = world.minimumDesktopVersion
      if (version === undefined || minimumVersion === null || !isBelow(version, minimumVersion)) return
      const message = "This version of the app is no longer served."
      return yield* new UpgradeRequired({ minimumVersion, updateUrl: `${appOrigin}/download`, message })
    })
    const check = Authorization.of({
      bearer: Effect.fn(function* (handler, { credential }) {
        yield* checkVersion
        const user = world.people.byId.get(UserId.make(userIdOf(Redacted.value(credential)) || "nobody"))
        if (!user) return yield* refused
        return yield* Effect.provideService(handler, CurrentUser, user)
      }),
    })
    return Context.make(Authorization, check).pipe(Context.add(ReinstatementAuthorization, check))
  }),
)
