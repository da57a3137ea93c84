import { Effect } from "effect"
import { causeChain, MAX_CAUSE_CHAIN_DEPTH } from "../../common/cause-chain.ts"
import type { Fetch } from "../../common/fetch.ts"

export const TOKEN_GRANT_ABORT_TIMEOUT_MS = 15_000
export const MAX_BODY_READ_BYTES = 65_536
const NET_ERROR_MESSAGE = /\b(?:net::)?(ERR_[A-Z0-9_]+)\b/

/** Node puts the code of a network error in `code`, Electron's network stack only in the message. */
export const transportErrorCode = (error: unknown): string | undefined =>
  causeChain(error, MAX_CAUSE_CHAIN_DEPTH)
    .map((link) =>
      "code" in link && typeof link.code === "string" ? link.code : NET_ERROR_MESSAGE.exec(link.message)?.[1],
    )
    .find((code) => code !== undefined)

/**
 * Adapts a request to Electron's network stack, which sets the content length itself and rejects a request that has
 * one. The request must bypass the app's own https handler, which is for the pages.
 */
export const buildGrantRequest = (input: string | URL | Request, init: RequestInit = {}) => {
  const headers = new Headers(init.headers)
  headers.delete("content-length")
  return {
    url: input instanceof Request ? input.url : String(input),
    init: { ...init, headers, bypassCustomProtocolHandlers: true },
  }
}

export const makeGrantFetch =
  (shellFetch: Fetch): Fetch =>
  (input, init) => {
    const request = buildGrantRequest(input, init)
    return shellFetch(request.url, request.init)
  }

export interface NoResponse {
  readonly cause: "timeout" | "network"
  readonly errorCode?: string
  readonly error: unknown
}

const noResponse = (error: unknown): NoResponse => {
  const errorCode = transportErrorCode(error)
  return { cause: "network", ...(errorCode !== undefined && { errorCode }), error }
}

const readCapped = async (body: ReadableStream<Uint8Array> | null): Promise<string> => {
  const pieces: Array<Uint8Array> = []
  let length = 0
  for await (const piece of body ?? []) {
    length += piece.length
    if (length > MAX_BODY_READ_BYTES) break
    pieces.push(piece)
  }
  return Buffer.concat(pieces).toString("utf8")
}

/**
 * Sends a POST to the identity service. A body that can't be read in time counts as empty: the status is still useful.
 */
export const postToIdentityService = (
  fetch: Fetch,
  url: string,
  { body, contentType }: { readonly body: string; readonly contentType: string },
): Effect.Effect<{ readonly ok: boolean; readonly status: number; readonly text: string }, NoResponse> =>
  Effect.acquireUseRelease(
    Effect.sync(() => new AbortController()),
    Effect.fnUntraced(function* ({ signal }) {
      const response = yield* Effect.tryPromise({
        try: () => fetch(url, { method: "POST", headers: { "content-type": contentType }, body, signal }),
        catch: noResponse,
      }).pipe(
        Effect.timeoutOrElse({
          duration: TOKEN_GRANT_ABORT_TIMEOUT_MS,
          orElse: () =>
            Effect.fail<NoResponse>({ cause: "timeout", error: `no response in ${TOKEN_GRANT_ABORT_TIMEOUT_MS}ms` }),
        }),
      )
      const text = yield* Effect.tryPromise(() => readCapped(response.body)).pipe(
        Effect.timeout(TOKEN_GRANT_ABORT_TIMEOUT_MS),
        Effect.orElseSucceed(() => ""),
      )
      return { ok: response.ok, status: response.status, text }
    }),
    (connection) => Effect.sync(() => connection.abort()),
  )
