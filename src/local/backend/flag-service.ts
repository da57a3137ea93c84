import { Effect, Layer, PubSub, Stream } from "effect"
import { HttpRouter, HttpServerResponse } from "effect/http"

type FlagValue = boolean | string

const ENVIRONMENT = "local"

/** The client library closes a stream after 30 seconds without data, and stops reconnecting after a few times. */
const heartbeats = Stream.map(Stream.tick("15 seconds"), () => ":\n\n")

/** Request headers of the client library. CORS must allow them for the desktop app's pages. */
export const FLAG_CLIENT_HEADERS = [
  "API-Key",
  "Cache-Control",
  "Harness-AccountID",
  "Harness-EnvironmentID",
  "Harness-SDK-Info",
  "Harness-Target",
]

const base64url = (value: unknown) => Buffer.from(JSON.stringify(value)).toString("base64url")

const toEvaluation = ([flag, value]: [string, FlagValue]) => ({
  flag,
  identifier: String(value),
  kind: typeof value === "boolean" ? "boolean" : "string",
  value: String(value),
})

/** Implements the protocol of the flag service's client library: authentication, all evaluations, and their changes. */
export const makeFlagService = () => {
  const flags = new Map<string, FlagValue>([
    ["desktop_recording_enabled", true],
    ["enable_human_led_onboarding", false], // Set explicitly, because pages take this one for on if it is unknown.
  ])
  const changes = Effect.runSync(PubSub.unbounded<string>())
  const respond = (answer: () => unknown) => Effect.sync(() => HttpServerResponse.jsonUnsafe(answer()))

  const followChanges = HttpServerResponse.stream(
    Stream.fromPubSub(changes).pipe(
      Stream.map((identifier) => JSON.stringify({ event: "patch", domain: "flag", identifier, version: Date.now() })),
      Stream.map((data) => `event: *\ndata: ${data}\n\n`),
      Stream.merge(heartbeats),
      Stream.encodeText,
    ),
    { contentType: "text/event-stream" },
  )
  const claims = { environment: ENVIRONMENT, environmentIdentifier: ENVIRONMENT, clusterIdentifier: "1" }
  const evaluations = "/flags/client/env/:environment/target/:target/evaluations" as const

  return {
    /** Sets a flag for all users, and notifies the open pages. */
    setFlag: (flag: string, value: FlagValue): void => {
      flags.set(flag, value)
      Effect.runSync(PubSub.publish(changes, flag))
    },
    isFlagOn: (flag: string): boolean => flags.get(flag) === true,
    routes: Layer.mergeAll(
      HttpRouter.add(
        "POST",
        "/flags/client/auth",
        respond(() => ({ authToken: `e30.${base64url(claims)}.` })),
      ),
      HttpRouter.add(
        "GET",
        evaluations,
        respond(() => [...flags].map(toEvaluation)),
      ),
      HttpRouter.add(
        "GET",
        `${evaluations}/:flag`,
        Effect.map(HttpRouter.params, ({ flag = "" }) => {
          const value = flags.get(flag)
          return value === undefined
            ? HttpServerResponse.empty({ status: 404 })
            : HttpServerResponse.jsonUnsafe(toEvaluation([flag, value]))
        }),
      ),
      HttpRouter.add("GET", "/flags/stream", followChanges),
      HttpRouter.add(
        "POST",
        "/flags/metrics/:environment",
        respond(() => ({})),
      ),
    ),
  }
}
