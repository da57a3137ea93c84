import { Context, Effect, Layer, Redacted } from "effect"
import { UserId } from "#contract/identifiers.ts"
import { Authorization, CurrentUser, ReinstatementAuthorization, Unauthorized } from "#web/api/common/authorization.ts"
import { Backend } from "./services.ts"

const refused = new Unauthorized({ message: "Sign in again." })

export const AuthorizationLive = Layer.effectContext(
  Effect.gen(function* () {
    const { testSecret, tokens, world } = yield* Backend
    const userIdOf = (bearer: string): string | undefined => {
      const [kind, userId, secret] = bearer.split(":")
      if (kind === "eval-bypass") return secret === testSecret ? userId : undefined
      const claims = tokens.read(bearer)
      return claims?.use === "access" ? claims.sub : undefined
    }
    const check = Authorization.of({
      bearer: Effect.fn(function* (handler, { credential }) {
        const user = world.people.get(UserId.make(userIdOf(Redacted.value(credential)) || "nobody"))
        if (!user) return yield* refused
        return yield* Effect.provideService(handler, CurrentUser, user)
      }),
    })
    return Context.make(Authorization, check).pipe(Context.add(ReinstatementAuthorization, check))
  }),
)
