import { randomUUID } from "node:crypto"
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http"
import { LOCAL_HOST_SUFFIX } from "../hosts.ts"
import { listen } from "./listen.ts"

/** The rest of a browser's six connections stays free for other requests and streamed replies. */
const STREAMS_ON_MAIN_PORT = 3
const REDIRECT_LIFE_MS = 10_000
const STREAM_PATH = /\/(stream|events|user-events|generation)(\?|$)/

/** Over TLS, the backend behaves like a deployment, which has one port. */
const isBrowserStream = ({ headers, method, url = "" }: IncomingMessage) =>
  method === "GET" &&
  headers["sec-fetch-site"] === "same-origin" &&
  !headers.host?.endsWith(LOCAL_HOST_SUFFIX) &&
  STREAM_PATH.test(url)

/**
 * Ordinary browsers use plain HTTP/1.1 for the local backend. All their tabs share six connections to a port, and every
 * event stream occupies one, so the seventh request would wait forever. Each stream after the first few is therefore
 * redirected to a separate port of the same server.
 */
export const overflowStreams = (server: Server) => {
  const emit = server.emit.bind(server) as (event: string, ...args: Array<unknown>) => boolean
  const extraServers = new Set<Server>()
  let openOnMainPort = 0

  const close = (extra: Server) => {
    extraServers.delete(extra)
    extra.close()
    extra.closeAllConnections()
  }

  const redirect = async ({ headers, url }: IncomingMessage, redirected: ServerResponse) => {
    // Browsers drop the Authorization header at a redirect to another origin, so a secret path replaces it.
    const path = `/${randomUUID()}`
    const extra = createServer((request, response) => {
      if (request.url !== path) return void response.writeHead(404).end()
      if (request.method === "GET") {
        clearTimeout(expiry)
        if (headers.authorization) request.headers.authorization = headers.authorization
        response.on("close", () => extra.close(() => extraServers.delete(extra)))
      }
      request.url = url
      emit("request", request, response)
    })
    const expiry = setTimeout(() => close(extra), REDIRECT_LIFE_MS).unref()
    extraServers.add(extra)
    const location = `http://127.0.0.1:${await listen(extra)}${path}`
    redirected.writeHead(307, { location, "cache-control": "no-store" }).end()
  }

  server.emit = (event: string, ...args: Array<unknown>) => {
    const [request, response] = args as [IncomingMessage, ServerResponse]
    if (event !== "request" || !isBrowserStream(request)) return emit(event, ...args)
    if (openOnMainPort >= STREAMS_ON_MAIN_PORT) {
      redirect(request, response).catch((error: Error) => response.destroy(error))
      return true
    }
    openOnMainPort += 1
    response.on("close", () => (openOnMainPort -= 1))
    return emit(event, ...args)
  }

  return { closeAllConnections: (): void => extraServers.forEach(close) }
}
