import { makeSseStreamer } from "../streams/sse-streamer.ts"
import { authenticatedHttpClient } from "./http-clients.ts"
import { RequestClient } from "./request-client.ts"
import { makeTypedClient } from "./typed-client.ts"

/** The signed-in user's way to the backend. */
export const ApiClient = {
  ...RequestClient,
  stream: makeSseStreamer(authenticatedHttpClient),
}

/** Holds the queries of team discovery apart from all others. */
export const TeamDiscoveryClient = makeTypedClient(authenticatedHttpClient)
