import { Context, Schema } from "effect"
import { HttpApiMiddleware, HttpApiSecurity } from "effect/http-api"
import type { User } from "#contract/session/user.ts"
import { apiError } from "./api-error.ts"

export class Unauthorized extends apiError<Unauthorized>()("Unauthorized", 401) {}

/** The caller was removed from the organisation. */
export class AccessEndedRefusal extends apiError<AccessEndedRefusal>()("AccessEndedRefusal", 401) {}

/** The backend no longer serves a desktop app as old as the caller's. */
export class UpgradeRequired extends Schema.TaggedError<UpgradeRequired>()(
  "UpgradeRequired",
  { minimumVersion: Schema.String, updateUrl: Schema.String, message: Schema.String },
  { httpApiStatus: 426 },
) {}

export type AuthenticatedUser = Pick<User, "id" | "organizationId">

/** The user who sends the request. Provided to the backend's handlers of every endpoint under `Authorization`. */
export class CurrentUser extends Context.Service<CurrentUser, AuthenticatedUser>()("orvo/api/CurrentUser") {}

/**
 * Only the backend checks this: in the web app the HTTP client adds the bearer token to the requests of every endpoint.
 */
const bearerCheck = {
  security: { bearer: HttpApiSecurity.bearer },
  error: [Unauthorized, AccessEndedRefusal, UpgradeRequired],
} as const

export class Authorization extends HttpApiMiddleware.Service<Authorization, { provides: CurrentUser }>()(
  "orvo/api/Authorization",
  bearerCheck,
) {}

/**
 * The same check as a separate middleware, so that a backend can let a removed member accept an invitation to return.
 */
export class ReinstatementAuthorization extends HttpApiMiddleware.Service<
  ReinstatementAuthorization,
  { provides: CurrentUser }
>()("orvo/api/ReinstatementAuthorization", bearerCheck) {}
