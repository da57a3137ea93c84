/*
 * Declares the two GET endpoints that a desktop sign-in uses before a token exists: one answers
 * the browser with an empty 302, the other lists the login options.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup, HttpApiSchema } from "effect/http-api"
import { API_V1_PREFIX } from "./authorization.ts"

/**
 * Providers are plain text here, but the start endpoint takes only "google" or "microsoft". With
 * `optionalKey`, microsoftConnection can be missing but not undefined.
 */
export const DesktopLoginOptions = Schema.Struct({
  providers: Schema.Array(Schema.String),
  microsoftConnection: Schema.optionalKey(Schema.String),
})

/** Where the system browser begins a desktop sign-in. Needs no token. */
export class DesktopAuthStartGroup extends HttpApiGroup.make("desktopAuthStart")
  .add(
    HttpApiEndpoint.get("desktopAuthStart", "/auth/desktop/start", {
      query: {
        state: Schema.String,
        code_challenge: Schema.String,
        provider: Schema.Literals(["google", "microsoft"]),
        connection_scope: Schema.optional(Schema.String),
      },
      success: HttpApiSchema.Empty(302),
    }),
    HttpApiEndpoint.get("desktopLoginOptions", "/auth/desktop/login-options", { success: DesktopLoginOptions }),
  )
  .prefix(API_V1_PREFIX) {}
