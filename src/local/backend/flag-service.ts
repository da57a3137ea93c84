import { Effect, Layer } from "effect"
import { HttpRouter, HttpServerResponse } from "effect/http"

/** The flags that are on when nothing else is said; a test switches others through the controls. */
export const makeFlags = () => new Map<string, boolean | string>([["desktop_recording_enabled", true]])
export type Flags = ReturnType<typeof makeFlags>

const base64url = (value: unknown) => Buffer.from(JSON.stringify(value)).toString("base64url")

/** Speaks the protocol of the feature-flag service's page client: sign in, read all evaluations, follow changes. */
export const flagRoutes = (flags: Flags) => {
  const evaluation = ([flag, value]: [string, boolean | string]) => ({
    flag,
    identifier: String(value),
    kind: typeof value === "boolean" ? "boolean" : "string",
    value: String(value),
  })
  const environment = "local"
  const respond = (body: unknown) => Effect.succeed(HttpServerResponse.jsonUnsafe(body))
  return Layer.mergeAll(
    HttpRouter.add("POST", "/flags/client/auth", () =>
      respond({
        authToken: `e30.${base64url({ environment, environmentIdentifier: environment, clusterIdentifier: "1" })}.`,
      }),
    ),
    HttpRouter.add("GET", "/flags/client/env/:environment/target/:target/evaluations", () =>
      respond([...flags].map(evaluation)),
    ),
    HttpRouter.add("POST", "/flags/metrics/:environment", () => respond({})),
  )
}
