import { request as httpRequest } from "node:http"
import type { Http2ServerRequest, Http2ServerResponse } from "node:http2"
import { pipeline } from "node:stream"
import { createGzip } from "node:zlib"

const COMPRESSIBLE = /^(text\/(html|css|javascript)|application\/(javascript|json)|image\/svg)/
/** Pseudo-headers and connection headers must not be forwarded between HTTP/2 and HTTP/1.1. */
const UNFORWARDED = /^(:|connection$|keep-alive$|transfer-encoding$|content-length$)/

const forwarded = (headers: object) =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !UNFORWARDED.test(name)))

/** Proxies an HTTP/2 request to an HTTP/1.1 server. If one connection breaks, the other is closed too. */
export const forwardRequest = (
  origin: string,
  request: Http2ServerRequest,
  response: Http2ServerResponse,
  { gzip = false } = {},
): void => {
  const headers = { ...forwarded(request.headers), host: request.authority }
  // Destroyed with an error, because the client would take a cleanly closed stream for the end of the response.
  const fail = (error: Error) => response.destroy(error)
  const upstream = httpRequest(origin, { method: request.method, path: request.url, headers }, (answer) => {
    if (request.stream.destroyed) return void answer.destroy()
    const compresses = gzip && COMPRESSIBLE.test(answer.headers["content-type"] ?? "")
    response.writeHead(answer.statusCode!, {
      ...forwarded(answer.headers),
      ...(compresses && { "content-encoding": "gzip" }),
    })
    // Fails if the page is closed before the response has ended, as is normal for event streams.
    pipeline([answer, ...(compresses ? [createGzip()] : []), response], () => {})
  })
  upstream.on("error", fail)
  response.on("close", () => upstream.destroy())
  request.pipe(upstream)
}
