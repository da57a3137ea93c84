import { randomUUID } from "node:crypto"
import { pipeline, Readable } from "node:stream"
import type { ReadableStream as WebStream } from "node:stream/web"
import type { Protocol } from "devtools-protocol"
import { toAppAddress, toBrowserAddress } from "./addresses.ts"
import type { DevTools } from "./devtools.ts"
import { makePortPool } from "./port-pool.ts"
import type { LocalSession } from "./sessions.ts"

/** What the traffic needs to know of the page that a request comes from. */
export interface RequestingPage {
  readonly session: LocalSession
  /** False when the page may not leave for this address. */
  readonly mayNavigate: (url: string, frameId: string) => boolean
}

const isAppPage = (browserAddress: string) => toAppAddress(browserAddress) !== browserAddress

/** Runs the session's response-header hook over a response, with the addresses that the main process knows. */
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

/** The page's origin is another one for Chromium than for the main process and the servers. */
const toBrowserHeaders = (headers: Array<[string, string]>): Array<[string, string]> =>
  headers
    .filter(([name]) => !/^(content-encoding|content-length|transfer-encoding|connection)$/i.test(name))
    .map(([name, value]) => {
      const isOrigin = name.toLowerCase() === "access-control-allow-origin"
      return [name, isOrigin ? toBrowserAddress(value).replace(/\/$/, "") : value]
    })

interface Forwarded {
  readonly release: () => void
  readonly session: LocalSession
  readonly url: string
  readonly method: string
}

/**
 * Every request of every page passes here. Pages of our own schemes are answered by the session's handler. A request
 * that a session wants to see, or to change, takes a detour over a small server of ours: only so can its answer stream.
 */
export const routeTraffic = async (
  devTools: DevTools,
  pageOf: (frameId: string) => RequestingPage | undefined,
): Promise<void> => {
  const forwarded = new Map<string, Forwarded>()

  const detour = makePortPool(async (incoming, outgoing) => {
    const request = forwarded.get(incoming.url?.slice(1) ?? "")
    forwarded.delete(incoming.url?.slice(1) ?? "")
    if (!request) return outgoing.writeHead(404).end()
    const { method, session, url } = request
    const gone = new AbortController()
    outgoing.on("close", () => gone.abort()).on("close", request.release)
    try {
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
      outgoing.writeHead(response.status, headers.flat()).flushHeaders() // A stream may be silent at first.
      // Whichever side ends early ends the other, so a handler of the scheme sees the page's cancel.
      if (response.body) pipeline(Readable.fromWeb(response.body as WebStream), outgoing, () => {})
      else outgoing.end()
    } catch {
      outgoing.destroy() // The page sees what it sees when a server hangs up.
    }
    return undefined
  })

  const answerFromScheme = async (session: LocalSession, { request, requestId }: Protocol.Fetch.RequestPausedEvent) => {
    const url = toAppAddress(request.url)
    const response = await session.load(url, { method: request.method, headers: request.headers })
    await devTools.send("Fetch.fulfillRequest", {
      requestId,
      responseCode: response.status,
      responseHeaders: toBrowserHeaders(await withHeaderHook(session, url, response)).map(([name, value]) => ({
        name,
        value,
      })),
      body: Buffer.from(await response.arrayBuffer()).toString("base64"),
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
    const scheme = new URL(request.url).protocol.slice(0, -1)
    const isWatched =
      session.headersReceived.isSet() || session.beforeSendHeaders.isSet() || session.protocol.isProtocolHandled(scheme)
    if (!isWatched || !/^https?$/.test(scheme)) return devTools.send("Fetch.continueRequest", { requestId })
    const ticket = randomUUID()
    const { origin, release } = await detour.reserve()
    forwarded.set(ticket, { session, url: request.url, method: request.method, release })
    return devTools.send("Fetch.continueRequest", { requestId, url: `${origin}/${ticket}` })
  }

  devTools.on("Fetch.requestPaused", (paused) => {
    route(paused).catch(() =>
      // A missing file, or a page that has gone in the meantime.
      devTools.send("Fetch.failRequest", { requestId: paused.requestId, errorReason: "Failed" }).catch(() => {}),
    )
  })
  await devTools.send("Fetch.enable", { patterns: [{ urlPattern: "http*" }] })
}
