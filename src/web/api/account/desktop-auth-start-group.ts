import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup, HttpApiSchema } from "effect/http-api"
import { DesktopLoginProviderSchema } from "#contract/session/session-state.ts"
import { API_V1_PREFIX, DESKTOP_AUTH_START_PATH } from "#contract/session/desktop-auth.ts"
import { DESKTOP_LOGIN_OPTIONS_PATH, DesktopLoginOptions } from "./desktop-sign-in.ts"

/** Where the system browser begins a desktop sign-in. Needs no token. */
export class DesktopAuthStartGroup extends HttpApiGroup.make("desktopAuthStart")
  .add(
    HttpApiEndpoint.get("desktopAuthStart", DESKTOP_AUTH_START_PATH, {
      query: {
        state: Schema.String,
        code_challenge: Schema.String,
        provider: DesktopLoginProviderSchema,
        connection_scope: Schema.optional(Schema.String),
      },
      success: HttpApiSchema.Empty(302),
    }),
    HttpApiEndpoint.get("desktopLoginOptions", DESKTOP_LOGIN_OPTIONS_PATH, { success: DesktopLoginOptions }),
  )
  .prefix(API_V1_PREFIX) {}
