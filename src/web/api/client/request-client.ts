import { authenticatedHttpClient } from "./http-clients.ts"
import { makeTypedClient } from "./typed-client.ts"

/** `ApiClient` without its streams, for the reads that the login page waits on: the stream reader stays out of it. */
export const RequestClient = makeTypedClient(authenticatedHttpClient)
