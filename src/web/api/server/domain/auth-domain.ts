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

/** The backend's question whether a removed member may come back, asked before such a caller is let in. */
export class ReinstatementPrecheck extends Context.Service<
  ReinstatementPrecheck,
  { readonly check: (user: AuthenticatedUser) => Effect.Effect<void, AccessEndedRefusal> }
>()("orvo/api/ReinstatementPrecheck") {}

/** Lets a backend hold a caller back until the caller's team is ready. Unless one is provided, everybody passes. */
export const TeamReadyGate = Context.Reference<{
  readonly check: (user: AuthenticatedUser) => Effect.Effect<void, Unauthorized>
}>("orvo/api/TeamReadyGate", { defaultValue: () => ({ check: () => Effect.void }) })
