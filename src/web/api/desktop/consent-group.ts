/*
 * Declares the authorized endpoints that read and change a user's recording consent. Both answer
 * with the same status schema, so a client can handle the result of an update like a read.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { NullableText } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import { taggedErrorBodyAt } from "../common/tagged-error-body.ts"

/**
 * The update time is required in every status, even "pending"; the grant and revoke times can be
 * null.
 */
export const ConsentStatus = Schema.Struct({
  userId: Schema.String,
  status: Schema.Literals(["granted", "declined", "pending"]),
  updatedAt: Schema.String,
  grantedAt: NullableText,
  revokedAt: NullableText,
})
export type ConsentStatus = typeof ConsentStatus.Type

/**
 * Leaves out "pending", so a client can't return the consent to undecided.
 */
export const ConsentUpdate = Schema.Struct({ status: Schema.Literals(["granted", "declined"]) })
export type ConsentUpdate = typeof ConsentUpdate.Type

/** The user's consent to being recorded. */
export class ConsentGroup extends HttpApiGroup.make("consent")
  .add(
    HttpApiEndpoint.get("getConsent", "/consent", { success: ConsentStatus }),
    HttpApiEndpoint.post("updateConsent", "/consent", {
      payload: ConsentUpdate,
      success: ConsentStatus,
      error: taggedErrorBodyAt(500),
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
