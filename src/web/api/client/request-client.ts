import { authenticatedHttpClient } from "./http-clients.ts"
import { makeTypedClient } from "./typed-client.ts"

/**
 * `ApiClient` without streams. The login page waits for requests of this client, and doesn't load the stream reader
 * with it.
 */
export const RequestClient = makeTypedClient(authenticatedHttpClient)
