import { makeSseStreamer } from "../streams/sse-streamer.ts"
import { authenticatedHttpClient } from "./http-clients.ts"
import { RequestClient } from "./request-client.ts"
import { makeTypedClient } from "./typed-client.ts"

/** Sends requests to the backend as the signed-in user. */
export const ApiClient = {
  ...RequestClient,
  stream: makeSseStreamer(authenticatedHttpClient),
}

/** Separate from `ApiClient`, so that team discovery has its own query cache. */
export const TeamDiscoveryClient = makeTypedClient(authenticatedHttpClient)
