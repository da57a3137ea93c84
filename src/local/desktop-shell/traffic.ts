import { randomUUID } from "node:crypto"
import type { IncomingMessage, ServerResponse } from "node:http"
import { pipeline, Readable } from "node:stream"
import type { ReadableStream as WebStream } from "node:stream/web"
import type { Protocol } from "devtools-protocol"
import { toAppAddress, toBrowserAddress } from "./addresses.ts"
import { commandLine } from "./command-line.ts"
import type { DevTools } from "./devtools.ts"
import { makePortPool } from "./port-pool.ts"
import type { LocalSession } from "./sessions.ts"

/** The page from which a request comes. */
export interface RequestingPage {
  readonly session: LocalSession
  /** Returns false if the page isn't allowed to navigate to this URL. */
  readonly mayNavigate: (url: string, frameId: string) => boolean
}

const isAppPage = (browserAddress: string) => toAppAddress(browserAddress) !== browserAddress

/** Runs the session's hook for response headers, and returns the resulting headers. */
const withHeaderHook = async (
  session: LocalSession,
  url: string,
  response: Response,
): Promise<Array<[string, string]>> => {
  const plain: Array<[string, string]> = [...response.headers]
  const responseHeaders: Record<string, Array<string>> = {}
  for (const [name, value] of plain) (responseHeaders[name] ??= []).push(value)
  const answer = await session.headersReceived.run({ url, statusCode: response.status, responseHeaders })
  if (answer?.cancel) throw new Error("net::ERR_BLOCKED_BY_CLIENT")
  if (!answer?.responseHeaders) return plain
  return Object.entries(answer.responseHeaders).flatMap(([name, value]) =>
    [value].flat().map((text): [string, string] => [name, text]),
  )
}

/** Translates headers for Chromium, in which the page has a different origin than for the main process and servers. */
const toBrowserHeaders = (headers: Array<[string, string]>): Array<[string, string]> =>
  headers
    .filter(([name]) => !/^(content-encoding|content-length|transfer-encoding|connection)$/i.test(name))
    .map(([name, value]) => {
      const isOrigin = name.toLowerCase() === "access-control-allow-origin"
      return [name, isOrigin ? toBrowserAddress(value).replace(/\/$/, "") : value]
    })

/** Over DevTools a response is Base64 inside JSON, which takes the largest script of a page twice as long. */
const LARGE_BODY_BYTES = 100_000

type Respond = (incoming: IncomingMessage, outgoing: ServerResponse) => Promise<unknown>

/**
 * Intercepts all requests of all pages. URLs with a custom scheme are answered by the session's handler. If the session
 * has hooks for requests or responses, the request is redirected to a small proxy, because intercepted responses can't
 * be streamed.
 */
export const routeTraffic = async (
  devTools: DevTools,
  pageOf: (frameId: string) => RequestingPage | undefined,
): Promise<void> => {
  const detours = new Map<string, Respond>()
  let unlimitedHosts: ReadonlyArray<string> = []

  const detour = makePortPool(async (incoming, outgoing) => {
    const ticket = incoming.url?.slice(1) ?? ""
    const respond = detours.get(ticket)
    detours.delete(ticket)
    if (!respond) return outgoing.writeHead(404).end()
    return respond(incoming, outgoing).catch(() => outgoing.destroy()) // Like a server that closes the connection.
  })

  const respondOverHttp = async (requestId: string, respond: Respond, limitedHost?: string) => {
    const ticket = randomUUID()
    const { origin, release } = await detour.reserve(limitedHost)
    detours.set(ticket, (incoming, outgoing) => respond(incoming, outgoing.on("close", release)))
    return devTools.send("Fetch.continueRequest", { requestId, url: `${origin}/${ticket}` })
  }

  const forwardFor =
    (session: LocalSession, { method, url }: Protocol.Network.Request): Respond =>
    async (incoming, outgoing) => {
      const gone = new AbortController()
      outgoing.on("close", () => gone.abort())
      const { connection: _, host: __, "transfer-encoding": ___, ...given } = incoming.headers as Record<string, string>
      if (given["origin"]) given["origin"] = toAppAddress(`${given["origin"]}/`).replace(/\/$/, "")
      const changed = await session.beforeSendHeaders.run({ url, method, requestHeaders: given })
      const hasBody = method !== "GET" && method !== "HEAD" && method !== "OPTIONS"
      const response = await session.load(url, {
        method,
        headers: (changed?.requestHeaders ?? given) as Record<string, string>,
        redirect: "manual",
        signal: gone.signal,
        ...(hasBody && { body: Readable.toWeb(incoming) as BodyInit, duplex: "half" }),
      } as RequestInit)
      const headers = toBrowserHeaders(await withHeaderHook(session, url, response))
      outgoing.writeHead(response.status, headers.flat()).flushHeaders() // An event stream may send no data at first.
      // Closes both sides if one ends early, so that the scheme's handler notices when the page cancels the request.
      if (response.body) pipeline(Readable.fromWeb(response.body as WebStream), outgoing, () => {})
      else outgoing.end()
    }

  const answerFromScheme = async (session: LocalSession, paused: Protocol.Fetch.RequestPausedEvent) => {
    const { request, requestId, resourceType } = paused
    const url = toAppAddress(request.url)
    const response = await session.load(url, { method: request.method, headers: request.headers })
    const headers = toBrowserHeaders(await withHeaderHook(session, url, response))
    const body = Buffer.from(await response.arrayBuffer())
    // In a document's content security policy, 'self' would then be the HTTP address.
    if (body.length > LARGE_BODY_BYTES && resourceType !== "Document") {
      return respondOverHttp(requestId, async (_, outgoing) =>
        outgoing.writeHead(response.status, headers.flat()).end(body),
      )
    }
    return devTools.send("Fetch.fulfillRequest", {
      requestId,
      responseCode: response.status,
      responseHeaders: headers.map(([name, value]) => ({ name, value })),
      body: body.toString("base64"),
    })
  }

  const route = async (paused: Protocol.Fetch.RequestPausedEvent) => {
    const { frameId, request, requestId, resourceType } = paused
    const page = pageOf(frameId)
    if (!page) return devTools.send("Fetch.continueRequest", { requestId })
    if (resourceType === "Document" && !page.mayNavigate(toAppAddress(request.url), frameId)) {
      return devTools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
    }
    if (isAppPage(request.url)) return answerFromScheme(page.session, paused)
    const { session } = page
    const { hostname, protocol } = new URL(request.url)
    const scheme = protocol.slice(0, -1)
    const isWatched =
      session.headersReceived.isSet() || session.beforeSendHeaders.isSet() || session.protocol.isProtocolHandled(scheme)
    if (!isWatched || !/^https?$/.test(scheme)) return devTools.send("Fetch.continueRequest", { requestId })
    const limitedHost = unlimitedHosts.includes(hostname) ? "" : hostname
    return respondOverHttp(requestId, forwardFor(session, request), limitedHost)
  }

  devTools.on("Fetch.requestPaused", (paused) => {
    route(paused).catch(() =>
      // The file is missing, or the page has been closed meanwhile.
      devTools.send("Fetch.failRequest", { requestId: paused.requestId, errorReason: "Failed" }).catch(() => {}),
    )
  })
  await devTools.send("Fetch.enable", { patterns: [{ urlPattern: "http*" }] })
  // Read after the app's start-up code has run: as in Electron, a switch that is set after "ready" has no effect.
  unlimitedHosts = commandLine.getSwitchValue("ignore-connections-limit").split(",")
}
