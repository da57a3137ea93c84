import { Context, Schema } from "effect"
import { HttpApiMiddleware, HttpApiSecurity } from "effect/http-api"

export const API_V1_PREFIX = "/api/v1"

export const UserId = Schema.NonEmptyString.pipe(Schema.brand("UserId"))
export type UserId = typeof UserId.Type

export const OrganizationId = Schema.NonEmptyString.pipe(Schema.brand("OrganizationId"))
export type OrganizationId = typeof OrganizationId.Type

export class Unauthorized extends Schema.TaggedError<Unauthorized>()(
  "Unauthorized",
  { message: Schema.String },
  { httpApiStatus: 401 },
) {}

/** The caller was removed from the organisation. */
export class AccessEndedRefusal extends Schema.TaggedError<AccessEndedRefusal>()(
  "AccessEndedRefusal",
  { message: Schema.String },
  { httpApiStatus: 401 },
) {}

/** The backend no longer serves a desktop app as old as the caller's. */
export class UpgradeRequired extends Schema.TaggedError<UpgradeRequired>()(
  "UpgradeRequired",
  { minimumVersion: Schema.String, updateUrl: Schema.String, message: Schema.String },
  { httpApiStatus: 426 },
) {}

export interface AuthenticatedUser {
  readonly id: UserId
  readonly organizationId: OrganizationId
}

/** Who sends the request: given to the backend's handlers of every endpoint under `Authorization`. */
export class CurrentUser extends Context.Service<CurrentUser, AuthenticatedUser>()("orvo/api/CurrentUser") {}

export class Authorization extends HttpApiMiddleware.Service<
  Authorization,
  { provides: CurrentUser; requires: never }
>()("orvo/api/Authorization", {
  requiredForClient: true,
  security: { bearer: HttpApiSecurity.bearer },
  error: [Unauthorized, AccessEndedRefusal, UpgradeRequired],
}) {}
