import { Effect } from "effect"
import { HttpClientRequest, type HttpMethod } from "effect/http"
import { isAccepted, toRequestError } from "./failures.ts"
import { keepaliveHttpClient } from "./http-clients.ts"

/**
 * A write that completes even if the page closes. It is sent before this function returns. A 404 counts as success:
 * what was to be deleted is gone.
 */
export const keepaliveRequest = async (method: HttpMethod.HttpMethod, path: string, token: string): Promise<void> => {
  const request = HttpClientRequest.bearerToken(HttpClientRequest.make(method)(path), token)
  const response = await Effect.runPromise(Effect.mapError(keepaliveHttpClient.execute(request), toRequestError))
  if (isAccepted(response) || response.status === 404) return
  throw new Error(`Keepalive ${method} ${path} failed with ${response.status}`)
}
