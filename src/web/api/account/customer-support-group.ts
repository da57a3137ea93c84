import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"

export const CustomerSupportConfig = Schema.Struct({
  appId: Schema.String,
  /** Proves to the support widget who the user is. Never logged. */
  identityHash: Schema.String,
})
export type CustomerSupportConfig = typeof CustomerSupportConfig.Type

export class CustomerSupportGroup extends HttpApiGroup.make("customerSupport")
  .add(HttpApiEndpoint.get("getCustomerSupportConfig", "/customer-support/config", { success: CustomerSupportConfig }))
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
