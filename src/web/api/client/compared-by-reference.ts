import { Effect, Equal } from "effect"
import { FetchHttpClient, HttpClient } from "effect/http"

const fetchByReference: typeof fetch = (input, init) => fetch(input, init).then(Equal.byReferenceUnsafe)

/**
 * Effect hashes failures structurally, for example when an error's body doesn't match its schema, and a failure holds
 * its request and response. Where `fetch` is written in JavaScript, as in component tests, these refer to sockets and
 * to the window: hashing that cyclic graph takes exponential time, and no timeout can interrupt it.
 */
export const comparedByReference = (client: HttpClient.HttpClient): HttpClient.HttpClient =>
  client.pipe(
    HttpClient.transformResponse(Effect.provideService(FetchHttpClient.Fetch, fetchByReference)),
    HttpClient.tap((response) => Effect.sync(() => [response, response.request].map(Equal.byReferenceUnsafe))),
  )
