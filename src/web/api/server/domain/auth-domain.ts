import { Context, Effect, Schema } from "effect"
import { UserId } from "#contract/common/identifiers.ts"
import { apiError, internalError } from "../../common/api-error.ts"
import type { AccessEndedRefusal, AuthenticatedUser, Unauthorized } from "../../common/authorization.ts"

export class InvalidToken extends apiError<InvalidToken>()("InvalidToken", 401) {}

export class TokenExpired extends apiError<TokenExpired>()("TokenExpired", 401) {}

export class UserNotFound extends Schema.TaggedError<UserNotFound>()("UserNotFound", { userId: Schema.String }) {}

export class UserRemoved extends Schema.TaggedError<UserRemoved>()("UserRemoved", { userId: UserId }) {}

export class OnboardingAlreadyCompleted extends internalError<OnboardingAlreadyCompleted>()(
  "OnboardingAlreadyCompleted",
) {}

/** Checks whether a removed member may return. It runs before such a caller is authorised. */
export class ReinstatementPrecheck extends Context.Service<
  ReinstatementPrecheck,
  { readonly check: (user: AuthenticatedUser) => Effect.Effect<void, AccessEndedRefusal> }
>()("orvo/api/ReinstatementPrecheck") {}

/** Lets a backend delay a caller until the caller's team is ready. By default nobody is delayed. */
export const TeamReadyGate = Context.Reference<{
  readonly check: (user: AuthenticatedUser) => Effect.Effect<void, Unauthorized>
}>("orvo/api/TeamReadyGate", { defaultValue: () => ({ check: () => Effect.void }) })
