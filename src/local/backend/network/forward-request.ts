import { request as httpRequest } from "node:http"
import type { Http2ServerRequest, Http2ServerResponse } from "node:http2"
import { pipeline } from "node:stream"
import { createGzip } from "node:zlib"

const COMPRESSIBLE = /^(text\/(html|css|javascript)|application\/(javascript|json)|image\/svg)/
/** Pseudo-headers and those about the connection don't pass from one version of HTTP to the other. */
const UNFORWARDED = /^(:|connection$|keep-alive$|transfer-encoding$|content-length$)/

const forwarded = (headers: object) =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !UNFORWARDED.test(name)))

/** Proxies an HTTP/2 request to an HTTP/1.1 server. A connection that breaks on either side ends the other. */
export const forwardRequest = (
  origin: string,
  request: Http2ServerRequest,
  response: Http2ServerResponse,
  { gzip = false } = {},
): void => {
  const headers = { ...forwarded(request.headers), host: request.authority }
  // A cleanly closed stream would read as the end of the response, not as a network failure.
  const fail = (error: Error) => response.destroy(error)
  const upstream = httpRequest(origin, { method: request.method, path: request.url, headers }, (answer) => {
    if (request.stream.destroyed) return void answer.destroy()
    const compresses = gzip && COMPRESSIBLE.test(answer.headers["content-type"] ?? "")
    response.writeHead(answer.statusCode!, {
      ...forwarded(answer.headers),
      ...(compresses && { "content-encoding": "gzip" }),
    })
    // Fails when the page has left before the answer's end, which every event stream does.
    pipeline([answer, ...(compresses ? [createGzip()] : []), response], () => {})
  })
  upstream.on("error", fail)
  response.on("close", () => upstream.destroy())
  request.pipe(upstream)
}
